using Engine;

namespace NimbraRenderer.GlobalSDF;

/// <summary>A collection of named brick assets.</summary>
public sealed class GlobalSDFObjectAsset : SettingsAsset
{
    public List<string> MeshSDFBricksID = [];
    public List<GlobalSDFBrickAsset> MeshSDFBrickAsset = [];
}
