/*
 * Puts a script hook in front of the inherited dressing and painting methods: the base
 * implementation runs only if HotFix.Replaces returns false. The class also supplies the two blend
 * materials, which the base class requests through CreateCombineMat before it blends. Their load
 * handles collect in opList until DestroyCore releases them.
 */
using Ambrix.AssetBundles;
using Engine;
using ScriptHost;

namespace VoskEngine;

/// <summary>
/// Lets scripts change the clothes of a character and paint on its textures. The component is placed on the root object of the
/// character. It loads the materials for painting itself.
/// </summary>
[ScriptApi]
public sealed class CharacterMeshHelper : DressedCharacter
{
    /// <summary>
    /// Both paths are read at each load, so changing them affects only materials that are loaded
    /// later.
    /// </summary>
    public static string blendNormalPath = "Assets/Content/Actor/Common/CommonMat/BlendNormal.mat";
    public static string blendTexturePath = "Assets/Content/Actor/Common/CommonMat/BlendTexture.mat";

    /// <summary>The load operations of the two materials for painting.</summary>
    [NotStored]
    public List<AssetOperationHandle> opList = [];

    public override void OnCreate()
    {
        if (HotFix.Replaces(189, this))
            return;
        CreateCombineMat();
    }

    /// <summary>
    /// The result is ignored because there is no further body to skip. The cleanup is in
    /// DestroyCore, which has no hook.
    /// </summary>
    public override void OnDestroy() => HotFix.Replaces(190, this);

    public override void CombineMesh(SceneObject source, string assetName)
    {
        if (HotFix.Replaces(192, this, source, assetName))
            return;
        base.CombineMesh(source, assetName);
    }

    public override void RemoveMesh(string assetName)
    {
        if (HotFix.Replaces(193, this, assetName))
            return;
        base.RemoveMesh(assetName);
    }

    /// <summary>
    /// The three arguments must match those of the earlier CombineTexture call, since together they
    /// form the key of the stored original. Without an entry nothing happens.
    /// </summary>
    public override void RestoreTexture(string rendererName, string baseTexName, int matIndex)
    {
        if (HotFix.Replaces(195, this, rendererName, baseTexName, matIndex))
            return;
        base.RestoreTexture(rendererName, baseTexName, matIndex);
    }

    public override void CombineTexture(
        string rendererName,
        string baseTexName,
        Texture? addTex,
        bool isNormal,
        int matIndex,
        int reduceSizeScale
    )
    {
        if (HotFix.Replaces(196, this, rendererName, baseTexName, addTex, isNormal, matIndex, reduceSizeScale))
            return;
        base.CombineTexture(rendererName, baseTexName, addTex, isNormal, matIndex, reduceSizeScale);
    }

    protected override void DestroyCore()
    {
        // The base class first puts the original textures back and gives up the painted ones. Then
        // the material references are cleared before their handles are released.
        base.DestroyCore();
        (blendTextureMat, blendNormalMat) = (null, null);
        foreach (AssetOperationHandle handle in opList)
            handle.Release();
        opList.Clear();
    }

    protected override Transform? FindBoneInChildren(Transform rootBone, string boneName)
    {
        if (HotFix.Replaces(191, out Transform? result, this, rootBone, boneName))
            return result;
        return base.FindBoneInChildren(rootBone, boneName);
    }

    protected override void CreateCombineMat()
    {
        if (HotFix.Replaces(194, this))
            return;
        // If only one material exists, both are loaded again and opList grows by two handles.
        if (blendTextureMat.Exists() && blendNormalMat.Exists())
            return;
        blendTextureMat = LoadMaterial(blendTexturePath);
        blendNormalMat = LoadMaterial(blendNormalPath);
    }

    protected override RenderTexture? _CombineTexture(Texture baseTex, Texture addTexture, bool isNorm, int reduceSizeScale)
    {
        // A replacement must return a texture from RenderTexture.GetTemporary, because the base
        // class later passes it to ReleaseTemporary, or null to cancel the painting.
        if (HotFix.Replaces(197, out RenderTexture? result, this, baseTex, addTexture, isNorm, reduceSizeScale))
            return result;
        return base._CombineTexture(baseTex, addTexture, isNorm, reduceSizeScale);
    }

    Material? LoadMaterial(string path)
    {
        AssetOperationHandle handle = AssetSystem.LoadAssetSync(path, typeof(Material));
        opList.Add(handle);
        // Gives null if the asset is not a Material; painting that needs it then leaves the
        // texture unchanged.
        return handle.AssetObject as Material;
    }
}
