// A hint of what was cut away, and of the casings when they are transparent.
#include "engine_common"
#ifdef VERTEX
out vec3 vAway;        // from the eye
out vec4 vNormal;      // and how far it lies beyond the cut
flat out int vCasing;
void main() {
    ivec2 p = ivec2(round(part.yz));
    vec4 world = instance * vec4(position + explode.xyz * _QV_State.x, 1.0);
    vAway = world.xyz - _Eye.xyz;
    vNormal = vec4(turned(normal), p.x < 0 ? -1.0 : dot(_QV_CutPlanes[p.x].xyz, position) - _QV_CutPlanes[p.x].w);
    vCasing = p.y & 3;
    gl_Position = _ViewProjection * world;
}
#endif
#ifdef FRAGMENT
in vec3 vAway;
in vec4 vNormal;
flat in int vCasing;
out vec4 result;
void main() {
    float r = 1.0 - abs(dot(normalize(vNormal.xyz), normalize(vAway)));
    float shine = vNormal.w > 0.0 ? _QV_State.z * 0.035 * r * r * r : 0.0;
    if (vCasing != 0) shine += _QV_State.y * (0.012 + 0.16 * r * r * sqrt(max(r, 0.0)));
    if (shine <= 0.0) discard;
    result = vec4(added(vec3(0.42, 0.60, 0.80) * shine), 0.0);
}
#endif
