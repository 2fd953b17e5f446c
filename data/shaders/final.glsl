// The last step of a camera's picture: glow, vignette, encoding, smoothed edges. With LINEAR the scene is linear light.
#include "fullscreen"
#ifdef FRAGMENT
in vec2 uv;
out vec4 colour;
uniform sampler2D _Scene;
uniform sampler2D _Bloom;
uniform vec4 _BloomColour;  // tint x intensity; vignette
uniform vec4 _Options;      // texel size; smooth edges
#ifdef LINEAR
vec3 encode(vec3 c) {
    c = clamp(c, 0.0, 1.0);
    return mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c));
}
vec3 shown(vec2 at) {
    return encode(texture(_Scene, at).rgb + texture(_Bloom, at).rgb * _BloomColour.rgb);
}
#else
vec3 shown(vec2 at) { return texture(_Scene, at).rgb; }
#endif
float luma(vec3 c) { return dot(c, vec3(0.299, 0.587, 0.114)); }
void main() {
    vec3 c = shown(uv);
    if (_Options.z > 0.5) {
        vec2 d = _Options.xy;
        float nw = luma(shown(uv + vec2(-d.x, d.y))), ne = luma(shown(uv + d));
        float sw = luma(shown(uv - d)), se = luma(shown(uv + vec2(d.x, -d.y))), m = luma(c);
        float low = min(m, min(min(nw, ne), min(sw, se))), high = max(m, max(max(nw, ne), max(sw, se)));
        if (high - low > max(0.04, high * 0.12)) {
            vec2 along = vec2((sw + se) - (nw + ne), (nw + sw) - (ne + se));
            float shrink = 1.0 / (min(abs(along.x), abs(along.y)) + max((nw + ne + sw + se) * 0.03125, 0.0078125));
            along = clamp(along * shrink, -8.0, 8.0) * d;
            vec3 near = 0.5 * (shown(uv - along / 6.0) + shown(uv + along / 6.0));
            vec3 wide = near * 0.5 + 0.25 * (shown(uv - along * 0.5) + shown(uv + along * 0.5));
            float l = luma(wide);
            c = l < low || l > high ? near : wide;
        }
    }
    vec2 d = (uv - 0.5) * _BloomColour.w;
    colour = vec4(c * pow(1.0 - dot(d, d), 2.5), 1.0);
}
#endif
