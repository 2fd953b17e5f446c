// A hint of what was cut away, and of the casings when they are transparent.
#include "engine_common"
#ifdef VERTEX
out vec3 vRest;
out vec3 vPosition;
out vec3 vNormal;
flat out ivec3 vPart;
void main() {
    vec4 world = instance * vec4(position + explode.xyz * _QV_State.x, 1.0);
    vRest = position;
    vPosition = world.xyz;
    vNormal = turned(normal);
    vPart = ivec3(round(part.xyz));
    gl_Position = _ViewProjection * world;
}
#endif
#ifdef FRAGMENT
in vec3 vRest;
in vec3 vPosition;
in vec3 vNormal;
flat in ivec3 vPart;
out vec4 result;
void main() {
    float r = 1.0 - abs(dot(normalize(vNormal), normalize(_Eye.xyz - vPosition)));
    bool removed = vPart.y >= 0 && dot(_QV_CutPlanes[vPart.y].xyz, vRest) > _QV_CutPlanes[vPart.y].w;
    float shine = removed ? _QV_State.z * 0.035 * r * r * r : 0.0;
    if ((vPart.z & 3) != 0) shine += _QV_State.y * (0.012 + 0.16 * pow(r, 2.5));
    if (shine <= 0.0) discard;
    result = vec4(added(vec3(0.42, 0.60, 0.80) * shine), 0.0);
}
#endif
