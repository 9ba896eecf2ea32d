// The render targets of the deferred path: see GBufferPacking.glsl for the encoding.
// 0: light from emission and ambient lighting. 1: albedo, and the reduction of shadows. 2: depth in three bytes, and occlusion.
// 3: normal in two times ten bits, metallic in four bits, and smoothness. 4: light layers.
layout(location = 0) out vec4 gbufferColor;
layout(location = 1) out vec4 gbufferAlbedo;
layout(location = 2) out vec4 gbufferDepth;
layout(location = 3) out vec4 gbufferNormal;
layout(location = 4) out float gbufferLayers;
