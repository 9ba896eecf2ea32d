// The textures of the deferred path that surfaces are written to: see GBufferPacking.glsl for how.
// 0: light that is there already (emission, ambient); 1: albedo, what its shadows lack in darkness; 2: depth in three bytes, occlusion;
// 3: normal in twice ten bits, metallic in four, smoothness; 4: light layers.
layout(location = 0) out vec4 gbufferColor;
layout(location = 1) out vec4 gbufferAlbedo;
layout(location = 2) out vec4 gbufferDepth;
layout(location = 3) out vec4 gbufferNormal;
layout(location = 4) out float gbufferLayers;
