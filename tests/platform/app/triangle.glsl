uniform mat4 _ViewProjection;
#ifdef VERTEX
layout(location = 0) in vec3 position;
layout(location = 6) in mat4 instance;
void main() { gl_Position = _ViewProjection * instance * vec4(position, 1.0); }
#endif
#ifdef FRAGMENT
out vec4 result;
void main() { result = vec4(0.0, 1.0, 0.0, 1.0); }
#endif
