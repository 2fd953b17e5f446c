// Everything around a race: flat faces in plain colours, a summer day's light, grain under the wheels, haze far away.
// SKY has no haze, TRANSLUCENT blends by the vertices' alpha, NEARER lies on other surfaces. What is the same all over a face is left to its vertices.
#ifdef VERTEX
uniform mat4 _ViewProjection;
uniform vec4 _Eye;
#ifdef NEARER
uniform vec4 _DepthOffset;  // as if nearer to the eye by this share of the distance; 1 where that could show through walls
#endif
uniform vec4 _TrackSunDir;
uniform vec4 _TrackSun;
uniform vec4 _TrackSky;
uniform vec4 _TrackGround;
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec4 colour;
layout(location = 3) in vec4 surface;  // metres along the track, strength of the stripes, pattern, unlit amount
layout(location = 6) in mat4 instance;
out vec3 vAway;
out vec2 vGround;
out vec4 vColour;
flat out vec3 vNormal;
flat out vec4 vLight;  // and how much of it reaches the colour
flat out vec4 vGrain;  // strengths of patches and grain, fading of the grain, its triangles in 2000 m
flat out vec2 vTone;   // of this stretch of ground; brightness of edges

// From -1 to 1, its own value for each number.
float random(int number) {
    uint h = uint(number) * 0x9E3779B1u;
    h = (h ^ h >> 15) * 0x2C1B3C6Du;
    return float((h ^ h >> 13) & 0xFFFFu) / 32767.5 - 1.0;
}

void main() {
    vec4 world = instance * vec4(position, 1.0);
    vAway = _Eye.xyz - world.xyz;
    vGround = world.xz;
    vColour = colour;

    // Parts are turned and stretched along their own axes. Faces are seen from both sides.
    vec3 scale = vec3(dot(instance[0], instance[0]), dot(instance[1], instance[1]), dot(instance[2], instance[2]));
    vec3 n = normalize(mat3(instance) * (normal / max(scale, vec3(1e-9))) + vec3(0.0, 1e-9, 0.0));
    float front = dot(n, vAway);
    vNormal = front < 0.0 ? -n : n;
    vLight = vec4(0.7 * _TrackSun.rgb * max(0.0, dot(vNormal, _TrackSunDir.xyz) + 0.3)
                  + mix(1.2 * _TrackGround.rgb, _TrackSky.rgb, 0.5 + 0.5 * vNormal.y),
                  (1.0 - surface.w) * (1.0 - surface.w) * (1.0 - surface.w));

    int pattern = int(surface.z + 0.5);
    // The last row of a stretch may begin a little early.
    int band = int(floor((surface.x + 1.0) / 10.0));
    vGrain = vec4(0.0);
    vTone = vec2(1.0, 0.0);
    if (pattern == 0) {
        vTone.y = 0.10;
    } else if (pattern == 1) {
        vGrain = vec4(0.02, 0.06, 0.144, 50000.0);
        vTone.x += 0.015 * random(band);
    } else if (pattern == 2) {
        vGrain = vec4(0.05, 0.05, 0.048, 8000.0);
        vTone.x += 0.055 * surface.y * ((band & 1) == 0 ? 1.0 : -1.0);
    } else {
        vGrain = vec4(0.05, 0.075, 0.084, 14286.0);
    }

    gl_Position = _ViewProjection * world;
#ifdef NEARER
    vec4 nearer = _ViewProjection * vec4(mix(world.xyz, _Eye.xyz, _DepthOffset.x), 1.0);
    gl_Position.z = nearer.z * gl_Position.w / nearer.w;
    // What is on the far side of a board or a wall stays there.
    if (_DepthOffset.y > 0.5 && front < 0.0 && abs(n.y) < 0.5) gl_Position = vec4(2.0, 2.0, 2.0, 1.0);
#endif
}
#endif

#ifdef FRAGMENT
in vec3 vAway;
in vec2 vGround;
in vec4 vColour;
flat in vec3 vNormal;
flat in vec4 vLight;
flat in vec4 vGrain;
flat in vec2 vTone;
uniform vec4 _TrackSky;
uniform vec4 _TrackFog;
out vec4 result;

// Triangles with a value from -1 to 1 each. After 2000 m of x they come again, as the endless road does.
float grain(float count) {
    vec2 q = vec2(mod(vGround.x, 2000.0), vGround.y) * (count / 2000.0);
    q.x -= 0.5 * q.y;
    vec2 cell = floor(q), rest = q - cell;
    uint h = uint(int(mod(cell.x, max(count, 1.0)))) * 0x9E3779B1u ^ uint(int(cell.y)) * 0x85EBCA6Bu;
    h = (h ^ h >> 15) * (rest.x + rest.y > 1.0 ? 0x2C1B3C6Du : 0x297A2D39u);
    return float((h ^ h >> 13) & 0xFFFFu) / 32767.5 - 1.0;
}

// Near enough to a sine that comes again after 1, in a fraction of its time.
float wave(float turns) {
    float x = 2.0 * fract(turns) - 1.0;
    return 4.0 * x * (abs(x) - 1.0);
}

void main() {
    float d = length(vAway);
    // Slivers may reach a little beyond their face.
    float facing = clamp(dot(vNormal, vAway) / d, 0.0, 1.0), edge = 1.0 - facing;
    vec3 lit = vColour.rgb * (vLight.rgb + 0.17 * facing);
#ifdef SKY
    result = vec4(mix(vColour.rgb, lit + 0.10 * edge * edge * edge * _TrackSky.rgb, vLight.w), 1.0);
#else
    vec2 p = vGround;
    float patches = wave(0.0250000 * p.x + 0.270563 * wave(0.0175070 * p.y)) * wave(0.0302394 * p.y + 0.206901 * wave(0.0150000 * p.x));
    lit *= vTone.x + vGrain.x * patches + vGrain.y * exp(-vGrain.z * d) * grain(vGrain.w);
    lit += vTone.y * edge * edge * edge * _TrackSky.rgb;
    vec3 colour = mix(_TrackFog.rgb, mix(vColour.rgb, lit, vLight.w), exp(-d * _TrackFog.w));
#ifdef TRANSLUCENT
    result = vec4(colour, vColour.a * smoothstep(2.0, 6.0, d));
#else
    result = vec4(colour, 1.0);
#endif
#endif
}
#endif
