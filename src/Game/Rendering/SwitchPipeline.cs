using Ambrix.AssetBundles;
using Engine;
using Engine.Rendering;
using NimbraRenderer;

namespace VoskEngine;

/// <summary>Activates the game's render pipeline in programs that start with another one.</summary>
public static class SwitchPipeline
{
    const string Path = "Rendering/PipelineAsset/NBRPRenderPipelineAssert.asset";

    /// <summary>
    /// Loads and activates the render pipeline. If it cannot be loaded, no pipeline is active and the window stays black.
    /// </summary>
    public static void SwitchNBRPPipeLine()
    {
        var asset =
            AssetSystem.LoadAssetSyncWithObj(Path, typeof(NimbraRenderPipelineAsset), DontDestroyOnLoad: false)
            as NimbraRenderPipelineAsset;
        if (asset is null)
            Debug.LogError($"Cannot load the render pipeline {Path}. Nothing will be drawn.");
        // Each quality level is a separate pipeline asset, so no other setting needs to change.
        GraphicsSettings.renderPipelineAsset = asset;
    }
}
