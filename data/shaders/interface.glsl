// Everything of the interface. Text takes its coverage from the glyph atlas; PICTURE shows a texture, SOLID all over the window.
uniform highp sampler2D _Picture;
#ifdef VERTEX
layout(location = 0) in vec2 position;
layout(location = 1) in vec2 texel;
layout(location = 2) in vec4 tint;
layout(location = 3) in uvec2 place;  // number; moves by whole pixels
uniform highp sampler2D _Places;
uniform vec2 _TargetSize;
out vec2 at;
out vec2 uv;
out vec4 colour;
flat out vec4 clip;
flat out vec4 round_clip;
flat out vec4 radius;
vec4 part(int i) { return texelFetch(_Places, ivec2(int(place.x % 85u) * 6 + i, int(place.x / 85u)), 0); }
void main() {
    vec4 matrix = part(0), origin = part(1);
    at = mat2(matrix.xy, matrix.zw) * position + origin.xy + origin.zw * float(place.y);
    clip = part(2);
    round_clip = part(3);
    radius = part(4);
    colour = tint * vec4(1.0, 1.0, 1.0, part(5).x);
#ifdef PICTURE
    uv = texel / 32768.0;
#else
    uv = texel.x > 0.0 ? texel / vec2(textureSize(_Picture, 0)) : vec2(-1.0);
#endif
    gl_Position = vec4(at.x / _TargetSize.x * 2.0 - 1.0, 1.0 - at.y / _TargetSize.y * 2.0, 0.0, 1.0);
}
#endif
#ifdef FRAGMENT
in vec2 at;
in vec2 uv;
in vec4 colour;
flat in vec4 clip;
flat in vec4 round_clip;
flat in vec4 radius;
out vec4 result;
float inside(vec4 box, vec4 corners) {
    vec2 far = step((box.xy + box.zw) * 0.5, at);
    float r = far.y < 0.5 ? mix(corners.x, corners.y, far.x) : mix(corners.w, corners.z, far.x);
    vec2 q = max(box.xy - at, at - box.zw) + r;
    return clamp(0.5 + r - length(max(q, 0.0)) - min(max(q.x, q.y), 0.0), 0.0, 1.0);
}
void main() {
#ifdef SOLID
    result = vec4(texture(_Picture, uv).rgb, 1.0);
#else
    vec4 shown = colour;
#ifdef PICTURE
    shown *= texture(_Picture, uv);
#else
    if (uv.x > 0.0) {
        // Light text on a dark ground looks thinner than it is.
        float covered = textureLod(_Picture, uv, 0.0).r;
        shown.a *= covered + covered * (1.0 - covered) * 0.45 * shown.g;
    }
#endif
    shown.a *= inside(clip, vec4(0.0)) * inside(round_clip, radius);
    result = vec4(shown.rgb * shown.a, shown.a);
#endif
}
#endif
