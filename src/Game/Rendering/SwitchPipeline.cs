using Ambrix.AssetBundles;
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace VoskEngine;

/// <summary>Makes the game's own render pipeline the one that draws, for programs that begin with another one.</summary>
public static class SwitchPipeline
{
    const string Path = "Rendering/PipelineAsset/NBRPRenderPipelineAssert.asset";

    /// <summary>When it cannot be loaded there is no pipeline afterwards, and the window stays black.</summary>
    public static void SwitchNBRPPipeLine()
    {
        var asset =
            AssetSystem.LoadAssetSyncWithObj(Path, typeof(NimbraRenderPipelineAsset), DontDestroyOnLoad: false)
            as NimbraRenderPipelineAsset;
        if (asset is null)
            Debug.LogError($"there is no render pipeline at {Path}: nothing is drawn");
        // The levels of quality are pipelines of their own, so there is no second place to set.
        GraphicsSettings.renderPipelineAsset = asset;
    }
}
