using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>What happens to the content of a target that a pass binds by hand.</summary>
public record struct LoadStoreParam(LoadAction colorLoad, StoreAction colorStore, LoadAction depthLoad, StoreAction depthStore);

/// <summary>The values that a target bound by hand is cleared to where its load action asks for it.</summary>
public record struct ClearParam(ClearFlags clearFlag, Color clearColor, float clearDepth, uint clearStencil);
