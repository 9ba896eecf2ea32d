using Engine;
using Engine.Rendering;

namespace NimbraRenderer;

/// <summary>The load and store actions of a render target that a pass binds itself.</summary>
public record struct LoadStoreParam(LoadAction colorLoad, StoreAction colorStore, LoadAction depthLoad, StoreAction depthStore);

/// <summary>
/// The clear values of a render target that a pass binds itself. They apply if the load action requests clearing.
/// </summary>
public record struct ClearParam(ClearFlags clearFlag, Color clearColor, float clearDepth, uint clearStencil);
