// The last step of a camera's picture: glow, vignette, encoding, smoothed edges. With LINEAR the scene is linear light.
// What is not asked for by EDGES or VIGNETTE is not there at all: a processor that draws would compute it all the same.
#include "fullscreen"
#ifdef FRAGMENT
in vec2 uv;
out vec4 colour;
uniform sampler2D _Scene;
uniform sampler2D _Bloom;
uniform vec4 _BloomColour;  // tint x intensity; vignette
#ifdef LINEAR
vec3 encode(vec3 c) {
    c = clamp(c, 0.0, 1.0);
    return mix(c * 12.92, 1.055 * pow(c, vec3(1.0 / 2.4)) - 0.055, step(0.0031308, c));
}
vec3 shown(int x, int y) {
    return encode(texelFetch(_Scene, ivec2(x, y), 0).rgb + texture(_Bloom, uv).rgb * _BloomColour.rgb);
}
#else
vec3 shown(int x, int y) { return texelFetch(_Scene, ivec2(x, y), 0).rgb; }
#endif
float luma(vec3 c) { return dot(c, vec3(0.299, 0.587, 0.114)); }

void main() {
    ivec2 here = ivec2(gl_FragCoord.xy);
    vec3 c = shown(here.x, here.y);
#ifdef EDGES
    // Where a pixel differs from the mean around it, it takes on some of the neighbour on the other side of the edge.
    ivec2 before = max(here - 1, ivec2(0)), after = min(here + 1, textureSize(_Scene, 0) - 1);
    vec3 west = shown(before.x, here.y), east = shown(after.x, here.y);
    vec3 south = shown(here.x, before.y), north = shown(here.x, after.y);
    float m = luma(c), w = luma(west), e = luma(east), s = luma(south), n = luma(north);
    float low = min(m, min(min(w, e), min(s, n))), range = max(m, max(max(w, e), max(s, n))) - low;
    float off = clamp(abs(0.25 * (w + e + s + n) - m) / max(range, 0.001), 0.0, 1.0);
    float share = range > max(0.04, 0.12 * (low + range)) ? 0.5 * off * off * (3.0 - 2.0 * off) : 0.0;
    vec3 across = abs(w - m) > abs(e - m) ? west : east, along = abs(s - m) > abs(n - m) ? south : north;
    c = mix(c, abs(w + e - 2.0 * m) > abs(s + n - 2.0 * m) ? across : along, share);
#endif
#ifdef VIGNETTE
    vec2 d = (uv - 0.5) * _BloomColour.w;
    c *= pow(1.0 - dot(d, d), 2.5);
#endif
    colour = vec4(c, 1.0);
}
#endif
