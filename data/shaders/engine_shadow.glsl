// The key light's shadow map.
uniform highp sampler2DShadow _ShadowMap;
uniform mat4 _ShadowMatrix;
uniform vec4 _ShadowOn;  // on, texel size, half width of the map

float lightAt(vec3 p, vec2 aside, float bias) {
    vec4 s = _ShadowMatrix * vec4(p, 1.0);
    return texture(_ShadowMap, vec3(s.xy + aside, s.z - bias));
}
