using Engine;
using ScriptHost;

namespace VoskEngine;

// Material properties. Properties that a material does not have are not set.
public sealed partial class MaterialHelper
{
    /// <summary>The path that refers to the original materials.</summary>
    const string DefaultPath = "default";

    /// <summary>The names of the textures that a new material takes from the original one.</summary>
    public static List<string> textureNames = ["_BaseMap", "_MetallicGlossMap", "_BumpMap"];

    /// <summary>The names of the materials that a change applies to.</summary>
    readonly List<string> matchingNames = [];

    /// <summary>The requested textures in the order of the requests, starting with the first one that is still loading.</summary>
    readonly List<SetMaterialRecord> requestedTextures = [];

    /// <summary>
    /// Sets a float property of the selected materials. <see cref="SetMaterialRecord"/> describes how materials are selected.
    /// </summary>
    /// <param name="isGlobal">Whether to set the property even if the material does not have it.</param>
    public void SetMaterialParamFloat(
        string paramName,
        float value,
        string matPath = "",
        string renderName = "",
        bool isGlobal = false
    )
    {
        if (HotFix.Replaces(496, this, paramName, value, matPath, renderName, isGlobal))
            return;
        ApplyChange(
            new(MaterialOpType.SetParamFloat, matPath, renderName)
            {
                paramName = paramName,
                floatValue = value,
                isGlobal = isGlobal,
            }
        );
    }

    public void SetMaterialParamInt(string paramName, int value, string matPath = "", string renderName = "")
    {
        if (HotFix.Replaces(495, this, paramName, value, matPath, renderName))
            return;
        ApplyChange(new(MaterialOpType.SetParamInt, matPath, renderName) { paramName = paramName, intValue = value });
    }

    /// <summary>
    /// Sets a color property of the materials. With <paramref name="isGlobal"/>, the property is also set in materials that do
    /// not have it.
    /// </summary>
    public void SetMaterialParamColor(
        string paramName,
        float r,
        float g,
        float b,
        float a,
        string matPath = "",
        string renderName = "",
        bool isGlobal = false
    )
    {
        if (HotFix.Replaces(497, this, paramName, r, g, b, a, matPath, renderName, isGlobal))
            return;
        ApplyChange(
            new(MaterialOpType.SetParamColor, matPath, renderName)
            {
                paramName = paramName,
                color = new(r, g, b, a),
                isGlobal = isGlobal,
            }
        );
    }

    public void SetMaterialParamVector4(string paramName, float x, float y, float z, string matPath = "", string renderName = "")
    {
        if (HotFix.Replaces(498, this, paramName, x, y, z, matPath, renderName))
            return;
        ApplyChange(
            new(MaterialOpType.SetParamVector, matPath, renderName) { paramName = paramName, vector3 = new(x, y, z, 0f) }
        );
    }

    public void SetMaterialKeyword(string paramName, bool enable, string matPath = "", string renderName = "")
    {
        if (HotFix.Replaces(493, this, paramName, enable, matPath, renderName))
            return;
        string format = NeedWaitForLoading(matPath)
            ? "SetMaterialKeyword {0}, {1} {2} {3}"
            : "SetMaterialKeyword1 {0}, {1} {2} {3}";
        Trace(format, paramName, enable ? "True" : "False", matPath, renderName);
        ApplyChange(new(MaterialOpType.EnableKeyWord, matPath, renderName) { paramName = paramName, isEnable = enable });
    }

    public void SetMaterialRenderQueue(int renderQueue, string matPath = "", string renderName = "")
    {
        if (HotFix.Replaces(494, this, renderQueue, matPath, renderName))
            return;
        ApplyChange(new(MaterialOpType.SetMatRenderQueue, matPath, renderName) { intValue = renderQueue });
    }

    /// <summary>
    /// Sets a float property of the selected materials. The name "_BaseColor_Alpha" instead sets "_BaseColor" to white with the
    /// given opacity.
    /// </summary>
    public void SetFloatOrColorAlpha(string paramName, float value, string matPath, string renderName)
    {
        if (HotFix.Replaces(486, this, paramName, value, matPath, renderName))
            return;
        if (paramName == "_BaseColor_Alpha")
            SetMaterialParamColor("_BaseColor", 1f, 1f, 1f, value, matPath, renderName);
        else
            SetMaterialParamFloat(paramName, value, matPath, renderName);
    }

    /// <summary>Loads a texture if necessary, and assigns it to the materials.</summary>
    public void SetMaterialTexture(string paramName, string texturePath, string matPath = "", string renderName = "")
    {
        if (HotFix.Replaces(478, this, paramName, texturePath, matPath, renderName))
            return;
        var record = new SetMaterialRecord(MaterialOpType.SetMatTexture, matPath, renderName)
        {
            paramName = paramName,
            texturePath = texturePath,
        };
        requestedTextures.RemoveAll(other => record.Overrides(other));
        requestedTextures.Add(record);
        opDict.Load(texturePath, typeof(Texture), _ => OnTextureLoaded(texturePath));
    }

    void OnTextureLoaded(string path)
    {
        if (GetLoaded<Texture>(path) is null)
        {
            opDict.Release(path);
            requestedTextures.RemoveAll(request => request.texturePath == path);
        }
        if (!IsLoadingAny)
            ApplyPendingChanges("");
        // Apply later requests again, because they take precedence even if their textures were loaded earlier.
        foreach (SetMaterialRecord request in requestedTextures.SkipWhile(request => request.texturePath != path).ToArray())
            if (GetLoaded<Texture>(request.texturePath) is not null)
                ApplyChange(request);
        int firstLoading = requestedTextures.FindIndex(request => GetLoaded<Texture>(request.texturePath) is null);
        requestedTextures.RemoveRange(0, firstLoading < 0 ? requestedTextures.Count : firstLoading);
    }

    /// <summary>Assigns the textures of the original materials to a new material.</summary>
    public void ReplaceTextureUseDefaultMat(string matPath, string renderName = "")
    {
        if (HotFix.Replaces(477, this, matPath, renderName))
            return;
        foreach (string texture in textureNames)
            ApplyChange(
                new(MaterialOpType.SetMatTexture, matPath, renderName) { paramName = texture, texturePath = DefaultPath }
            );
    }

    /// <summary>Applies a change immediately, or when the affected materials are loaded.</summary>
    void ApplyChange(in SetMaterialRecord record)
    {
        if (NeedWaitForLoading(record.matPath))
            AddParamRecord(record.matPath, record);
        else
            RealSetMaterialParam(record);
        // Repeat the change after pending changes of all materials, because the later change takes precedence.
        if (record.matPath != "" && setMaterialRecords.ContainsKey(""))
            AddParamRecord("", record);
    }

    void RealSetMaterialParam(SetMaterialRecord record)
    {
        if (HotFix.Replaces(489, this, record))
            return;
        matchingNames.Clear();
        if (record.matPath is not ("" or DefaultPath))
        {
            if (GetLoaded<Material>(record.matPath) is not { } material)
                return;
            matchingNames.Add(material.name);
        }
        foreach (Renderer renderer in GetRenders(record.renderName))
        {
            if (!renderer.Exists() || (record.matPath == DefaultPath && replacedMaterial.ContainsKey(renderer)))
                continue;
            tMaterials.Clear();
            renderer.GetMaterials(tMaterials);
            if (record.matPath == DefaultPath)
                foreach (Material original in originalMaterial[renderer])
                    matchingNames.Add(original.name);
            for (int i = 0; i < tMaterials.Count; i++)
                if (tMaterials[i].Exists() && (record.matPath == "" || CheckMatMatch(tMaterials[i]!, matchingNames)))
                    _RealSetMaterialParam(record, renderer, i);
        }
    }

    /// <summary>Returns whether a material was created from a material with one of the given names.</summary>
    bool CheckMatMatch(Material material, List<string> names)
    {
        if (HotFix.Replaces(490, out bool result, this, material, names))
            return result;
        foreach (string name in names)
            if (material.name.Contains(name))
                return true;
        return false;
    }

    /// <summary>Applies a change to one of the renderer's materials in <see cref="tMaterials"/>.</summary>
    void _RealSetMaterialParam(SetMaterialRecord record, Renderer renderer, int index)
    {
        if (HotFix.Replaces(491, this, record, renderer, index))
            return;
        Material material = tMaterials[index]!;
        int id = Shader.PropertyToID(record.paramName);
        if (record.type == MaterialOpType.EnableKeyWord)
            Trace("EnableKeyWord {0}", record.paramName);
        bool isNeeded = record.type switch
        {
            MaterialOpType.SetParamFloat => record.isGlobal || material.HasFloat(id),
            MaterialOpType.SetParamInt => material.HasInt(id),
            MaterialOpType.SetParamColor => record.isGlobal || material.HasColor(id),
            MaterialOpType.SetParamVector => material.HasVector(id),
            MaterialOpType.SetMatTexture => material.HasTexture(id),
            MaterialOpType.EnableKeyWord => material.IsKeywordEnabled(record.paramName) != record.isEnable,
            _ => true,
        };
        if (!isNeeded)
            return;
        Texture? texture = record.type == MaterialOpType.SetMatTexture ? GetTexture(record, renderer, index, id) : null;
        if (record.type == MaterialOpType.SetMatTexture && texture is null)
            return;
        StoreOriginalValue(material, record, id);
        SetValue(material, id, new(record, texture));
    }

    static void SetValue(Material material, int id, in MaterialValue value)
    {
        SetMaterialRecord change = value.Change;
        switch (change.type)
        {
            case MaterialOpType.SetParamFloat:
                material.SetFloat(id, change.floatValue);
                break;
            case MaterialOpType.SetParamInt:
                material.SetInt(id, change.intValue);
                break;
            case MaterialOpType.SetParamColor:
                material.SetColor(id, change.color);
                break;
            case MaterialOpType.SetParamVector:
                material.SetVector(id, change.vector3);
                break;
            case MaterialOpType.SetMatTexture:
                material.SetTexture(id, value.Texture);
                break;
            case MaterialOpType.EnableKeyWord:
                material.SetKeyword(change.paramName, change.isEnable);
                break;
            case MaterialOpType.SetMatRenderQueue:
                material.renderQueue = change.intValue;
                break;
        }
    }

    Texture? GetTexture(in SetMaterialRecord record, Renderer renderer, int index, int id)
    {
        if (record.texturePath != DefaultPath)
        {
            if (!opDict.ContainsKey(record.texturePath))
                Trace("RealSetMaterialTexture with no loaded texture, {0}", record.texturePath);
            return GetLoaded<Texture>(record.texturePath);
        }
        // Materials that were added after the original ones draw the last sub-mesh again.
        Material[] originals = originalMaterial[renderer];
        int originalIndex = Math.Min(
            tMaterials.Take(index).Count(material => !addedMaterials.Contains(material)),
            originals.Length - 1
        );
        return originalIndex < 0 ? null : GetOriginalTexture(originals[originalIndex], id);
    }
}
