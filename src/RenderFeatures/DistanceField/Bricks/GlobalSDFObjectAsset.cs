using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>The bricks of many meshes and the names they go by.</summary>
public sealed class GlobalSDFObjectAsset : SettingsAsset
{
    public List<string> MeshSDFBricksID = [];
    public List<GlobalSDFBrickAsset> MeshSDFBrickAsset = [];
}
