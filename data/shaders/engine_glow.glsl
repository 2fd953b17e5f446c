// The gas in the chambers and the spark at the plug.
#include "engine_common"
uniform vec4 _GlowColor[64];
uniform vec4 _GlowParams[64];  // height of the chamber, spark, seed
#ifdef VERTEX
out vec3 vPosition;
out vec3 vNormal;
flat out int vCylinder;
flat out float vSpark;
void main() {
    vec4 params = _GlowParams[gl_InstanceID];
    vec3 p = position;
    bool sphere = uv0.y > 1.5;
    if (sphere) p = params.y > 0.0 ? p + vec3(0.0, params.x, 0.0) : vec3(0.0);
    else p.y *= params.x;
    vec4 world = instance * vec4(p, 1.0);
    vPosition = world.xyz;
    vNormal = turned(normal);
    vCylinder = gl_InstanceID;
    vSpark = sphere ? params.y : 0.0;
    gl_Position = _ViewProjection * world;
}
#endif
#ifdef FRAGMENT
in vec3 vPosition;
in vec3 vNormal;
flat in int vCylinder;
flat in float vSpark;
out vec4 result;
void main() {
    float f = abs(dot(normalize(vNormal), normalize(_Eye.xyz - vPosition)));
    vec3 colour = _GlowColor[vCylinder].rgb;
    float l = max(colour.r, max(colour.g, colour.b)), s = _GlowParams[vCylinder].z, t = _QV_Heat.w;
    vec3 c = colour * (1.0 + 0.12 * sin(61.0 * t + 40.0 * s) + 0.06 * sin(143.0 * t + 90.0 * s)) * pow(f, 1.4) * 1.25 * l / (l + 0.45);
    if (vSpark > 0.0) c = vec3(0.75, 0.88, 1.3) * vSpark * 2.0 * f * f;
    result = vec4(added(c), 0.0);
}
#endif
