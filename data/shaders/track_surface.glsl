// Everything around a race: flat faces in plain colours, a summer day's light, grain under the wheels, haze far away.
// SKY has no haze, TRANSLUCENT blends by the vertices' alpha.
uniform mat4 _ViewProjection;
uniform vec4 _Eye;
uniform vec4 _DepthOffset;  // as if nearer to the eye by this share of the distance; 1 where that could show through walls

#ifdef VERTEX
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec4 colour;
layout(location = 3) in vec4 surface;
layout(location = 6) in mat4 instance;
out vec3 vPosition;
out vec4 vColour;
flat out vec3 vNormal;
flat out vec4 vSurface;

void main() {
    vec4 world = instance * vec4(position, 1.0);
    // Parts are turned and stretched along their own axes.
    vec3 scale = vec3(dot(instance[0], instance[0]), dot(instance[1], instance[1]), dot(instance[2], instance[2]));
    vNormal = mat3(instance) * (normal / max(scale, vec3(1e-9)));
    vPosition = world.xyz;
    vColour = colour;
    vSurface = surface;
    gl_Position = _ViewProjection * world;
    vec4 nearer = _ViewProjection * vec4(mix(world.xyz, _Eye.xyz, _DepthOffset.x), 1.0);
    gl_Position.z = nearer.z * gl_Position.w / nearer.w;
    // What is on the far side of a board or a wall stays there.
    if (_DepthOffset.y > 0.5 && abs(vNormal.y) < 0.5 && dot(vNormal, _Eye.xyz - world.xyz) < 0.0) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);
}
#endif

#ifdef FRAGMENT
in vec3 vPosition;
in vec4 vColour;
flat in vec3 vNormal;
flat in vec4 vSurface;  // metres along the track, strength of the stripes, pattern, unlit amount
uniform vec4 _TrackSunDir;
uniform vec4 _TrackSun;
uniform vec4 _TrackSky;
uniform vec4 _TrackGround;
uniform vec4 _TrackFog;
out vec4 result;

// From -1 to 1, its own value for each cell.
float random(ivec3 cell) {
    uint h = uint(cell.x) * 0x9E3779B1u ^ uint(cell.y) * 0x85EBCA6Bu ^ uint(cell.z) * 0xC2B2AE35u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    h ^= h >> 13;
    return float(h & 0xFFFFu) / 32767.5 - 1.0;
}

// Triangles with a value each. So many lie in 2000 m of x, after which they come again, as the endless road does.
float grain(vec2 p, float count, float fade) {
    if (fade < 0.02) return 0.0;
    vec2 q = vec2(mod(p.x, 2000.0), p.y) * (count / 2000.0);
    q.x -= 0.5 * q.y;
    vec2 cell = floor(q), rest = q - cell;
    return fade * random(ivec3(int(mod(cell.x, count)), int(cell.y), int(rest.x + rest.y > 1.0)));
}

float cube(float x) { return x * x * x; }

// How light the ground is here.
float ground(int pattern, float d) {
    vec2 p = vPosition.xz;
    float patches = sin(0.157080 * p.x + 1.7 * sin(0.11 * p.y)) * sin(0.19 * p.y + 1.3 * sin(0.0942478 * p.x));
    // The last row of a stretch may begin a little early.
    int band = int(floor((vSurface.x + 1.0) / 10.0));
    if (pattern == 1)
        return 1.0 + 0.02 * patches + 0.06 * grain(p, 50000.0, exp(-0.144 * d)) + 0.015 * random(ivec3(band, 7, 7));
    if (pattern == 2)
        return 1.0 + 0.05 * patches + 0.05 * grain(p, 8000.0, exp(-0.048 * d)) + 0.055 * vSurface.y * ((band & 1) == 0 ? 1.0 : -1.0);
    return 1.0 + 0.05 * patches + 0.075 * grain(p, 14286.0, exp(-0.084 * d));
}

void main() {
    vec3 away = _Eye.xyz - vPosition;
    float d = length(away);
    vec3 e = away / d, n = normalize(vNormal + vec3(0.0, 1e-9, 0.0));
    float facing = dot(n, e);
    if (facing < 0.0) {
        n = -n;
        facing = -facing;
    }
    vec3 light = 0.7 * _TrackSun.rgb * max(0.0, dot(n, _TrackSunDir.xyz) + 0.3)
               + mix(1.2 * _TrackGround.rgb, _TrackSky.rgb, 0.5 + 0.5 * n.y) + 0.17 * facing;
    vec3 lit = vColour.rgb * light;
    int pattern = int(vSurface.z + 0.5);
    if (pattern > 0)
        lit *= ground(pattern, d);
    else
        lit += 0.10 * cube(1.0 - facing) * _TrackSky.rgb;
    vec3 colour = mix(lit, vColour.rgb, 1.0 - cube(1.0 - vSurface.w));
#ifndef SKY
    colour = mix(_TrackFog.rgb, colour, exp(-d * _TrackFog.w));
#endif
#ifdef TRANSLUCENT
    result = vec4(colour, vColour.a * smoothstep(2.0, 6.0, d));
#else
    result = vec4(colour, 1.0);
#endif
}
#endif
