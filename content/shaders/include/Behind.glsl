// Where the things are that a full-screen pass finds in the picture. Needs Camera.glsl before it.
uniform sampler2D _CameraDepthTexture;

float DepthAt(vec2 uv) { return textureLod(_CameraDepthTexture, uv, 0.0).r; }

// From the eye to the thing.
vec3 WayTo(vec2 uv, float depth) { return PlaceOf(uv, depth) - _WorldSpaceCameraPos.xyz; }
