using Engine;
using ScriptHost;

namespace Ambrix.AssetBundles;

/// <summary>
/// Finds shaders by the names that materials and scripts use. Each shader has its own bundle, which is named after the shader's
/// file. The tags of the bundle contain the name of the shader after a key, which the packer and the scripts both use.
/// </summary>
public static partial class AssetSystem
{
    /// <summary>The names of the bundles, by the names of their shaders.</summary>
    static readonly Dictionary<string, string> shaderBundles = [];

    /// <summary>
    /// Reads from the manifest which bundle contains which shader. <paramref name="keyName"/> is the tag before the name of the
    /// shader.
    /// </summary>
    public static void WarmUpAllShader(string keyName)
    {
        if (HotFix.Replaces(643, keyName))
            return;
        if (SimulationOnEditor)
            return;
        if (!isInitialized)
            throw new InvalidOperationException("no init in ShaderWarmUp");
        foreach (var (name, bundle) in PatchManager.Instance._localPatchManifest.Bundles)
        {
            int key = Array.IndexOf(bundle.Tags, keyName);
            if (key < 0 || key + 1 == bundle.Tags.Length)
                continue;
            string shader = bundle.Tags[key + 1];
            shaderBundles[shader] = name;
            Debug.Log($"WarmUpAllShader {shader} {name}");
        }
    }

    /// <summary>
    /// Loads a shader by its name. Returns null for a shader that <see cref="WarmUpAllShader"/> has not found. Throws an
    /// exception if the bundle of the shader cannot be opened.
    /// </summary>
    public static Shader? FindShader(string name)
    {
        if (HotFix.Replaces(645, out Shader? result, name))
            return result;
        string bundleName = shaderBundles.GetValueOrDefault(name, "");
        Debug.Log($"LoadingShaderFind {name} {bundleName}");
        if (bundleName == "")
            return null;
        if (OpenShaderBundle(bundleName, out bool isStored) is not { } bundle)
            throw new InvalidOperationException("LoadingShader FindShaderError " + name);
        var shader = bundle.LoadAsset<Shader>(Path.GetFileNameWithoutExtension(bundleName));
        // Register the shader, so that other ways of loading return the same object.
        if (isStored && shader is not null)
            Resources.LoadAt(AssetFormats.GetPath(shader)!, typeof(Shader));
        bundle.Unload(unloadAllLoadedObjects: false);
        return shader;
    }

    public static void WarmUpSceneShader(string name)
    {
        if (HotFix.Replaces(646, name))
            return;
    }

    /// <summary>
    /// Opens the bundle of a shader from a store or from <see cref="PatchManager.ExtraPath"/>. If it is in neither, opens the
    /// separate file that comes with the application.
    /// </summary>
    static AssetBundle? OpenShaderBundle(string name, out bool isStored)
    {
        EAssetLocation location = Bundles.GetAssetBundleInfo(name, out ulong offset, out string? path, out _);
        isStored = location is not (EAssetLocation.NONE or EAssetLocation.WEB);
        if (isStored)
            return AssetBundle.LoadFromFile(path!, offset);
        string hash = PatchManager.Instance._localPatchManifest.FindBundle(name)?.Hash ?? name;
        return AssetBundle.LoadFromFile(GetLocation(hash, isBuildin: true));
    }
}
