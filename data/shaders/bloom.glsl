// One step of the glow: a soft copy of the level below or above.
#include "fullscreen"
#ifdef FRAGMENT
in vec2 uv;
out vec4 colour;
uniform sampler2D _Source;
uniform vec4 _Step;  // texel size of the source, threshold, scale
vec3 bright(vec2 at) {
    vec3 c = min(texture(_Source, at).rgb, vec3(60.0));
    float peak = max(c.r, max(c.g, c.b));
    return c * (max(peak - _Step.z, 0.0) / max(peak, 1e-4));
}
void main() {
    vec2 d = _Step.xy;
    vec3 sum = bright(uv) * 4.0;
    sum += (bright(uv + vec2(d.x, 0.0)) + bright(uv - vec2(d.x, 0.0)) + bright(uv + vec2(0.0, d.y)) + bright(uv - vec2(0.0, d.y))) * 2.0;
    sum += bright(uv + d) + bright(uv - d) + bright(uv + vec2(d.x, -d.y)) + bright(uv - vec2(d.x, -d.y));
    colour = vec4(sum / 16.0 * _Step.w, 1.0);
}
#endif
