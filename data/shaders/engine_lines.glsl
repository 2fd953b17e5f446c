// The edges of the casings while they are transparent.
#include "engine_common"
#ifdef VERTEX
void main() {
    gl_Position = _ViewProjection * (instance * vec4(position + explode.xyz * _QV_State.x, 1.0));
    gl_Position.z -= 0.0005 * gl_Position.w;
}
#endif
#ifdef FRAGMENT
uniform vec4 _Strength;
out vec4 result;
void main() { result = vec4(added(vec3(0.40, 0.62, 0.85) * _Strength.x * _QV_State.y), 0.0); }
#endif
