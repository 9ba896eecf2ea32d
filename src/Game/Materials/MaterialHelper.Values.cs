using Engine;
using ScriptHost;

namespace VoskEngine;

// Material properties. Properties that a material does not have are not set.
public sealed partial class MaterialHelper
{
    /// <summary>The path that refers to the original materials.</summary>
    const string Default = "default";

    /// <summary>The names of the textures that a new material takes from the original one.</summary>
    public static List<string> textureNames = ["_BaseMap", "_MetallicGlossMap", "_BumpMap"];

    /// <summary>The names of the materials that a change applies to.</summary>
    readonly List<string> meant = [];

    /// <summary>The requested textures in the order of the requests, starting with the first one that is still loading.</summary>
    readonly List<SetMaterialRecord> wantedTextures = [];

    /// <summary>Sets a numeric material property.</summary>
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
        Change(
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
        Change(new(MaterialOpType.SetParamInt, matPath, renderName) { paramName = paramName, intValue = value });
    }

    /// <inheritdoc cref="SetMaterialParamFloat"/>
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
        Change(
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
        Change(new(MaterialOpType.SetParamVector, matPath, renderName) { paramName = paramName, vector3 = new(x, y, z, 0f) });
    }

    public void SetMaterialKeyword(string paramName, bool enable, string matPath = "", string renderName = "")
    {
        if (HotFix.Replaces(493, this, paramName, enable, matPath, renderName))
            return;
        string text = NeedWaitForLoading(matPath)
            ? "SetMaterialKeyword {0}, {1} {2} {3}"
            : "SetMaterialKeyword1 {0}, {1} {2} {3}";
        Trace(text, paramName, enable ? "True" : "False", matPath, renderName);
        Change(new(MaterialOpType.EnableKeyWord, matPath, renderName) { paramName = paramName, isEnable = enable });
    }

    public void SetMaterialRenderQueue(int renderQueue, string matPath = "", string renderName = "")
    {
        if (HotFix.Replaces(494, this, renderQueue, matPath, renderName))
            return;
        Change(new(MaterialOpType.SetMatRenderQueue, matPath, renderName) { intValue = renderQueue });
    }

    /// <summary>Sets a number. The name "_BaseColor_Alpha" sets the opacity of the character.</summary>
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
        wantedTextures.RemoveAll(other => record.Overrides(other));
        wantedTextures.Add(record);
        opDict.Load(texturePath, typeof(Texture), _ => OnTextureLoaded(texturePath));
    }

    void OnTextureLoaded(string path)
    {
        if (Loaded<Texture>(path) is null)
        {
            opDict.Release(path);
            wantedTextures.RemoveAll(wanted => wanted.texturePath == path);
        }
        if (!IsLoadingAny)
            CatchUp("");
        // Apply later requests again, because they take precedence even if their textures were loaded earlier.
        foreach (SetMaterialRecord wanted in wantedTextures.SkipWhile(wanted => wanted.texturePath != path).ToArray())
            if (Loaded<Texture>(wanted.texturePath) is not null)
                Change(wanted);
        int loading = wantedTextures.FindIndex(wanted => Loaded<Texture>(wanted.texturePath) is null);
        wantedTextures.RemoveRange(0, loading < 0 ? wantedTextures.Count : loading);
    }

    /// <summary>Assigns the textures of the original materials to a new material.</summary>
    public void ReplaceTextureUseDefaultMat(string matPath, string renderName = "")
    {
        if (HotFix.Replaces(477, this, matPath, renderName))
            return;
        foreach (string texture in textureNames)
            Change(new(MaterialOpType.SetMatTexture, matPath, renderName) { paramName = texture, texturePath = Default });
    }

    /// <summary>Applies a change immediately, or when the affected materials are loaded.</summary>
    void Change(in SetMaterialRecord record)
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
        meant.Clear();
        if (record.matPath is not ("" or Default))
        {
            if (Loaded<Material>(record.matPath) is not { } material)
                return;
            meant.Add(material.name);
        }
        foreach (Renderer renderer in GetRenders(record.renderName))
        {
            if (!renderer.Exists() || (record.matPath == Default && replacedMaterial.ContainsKey(renderer)))
                continue;
            tMaterials.Clear();
            renderer.GetMaterials(tMaterials);
            if (record.matPath == Default)
                foreach (Material original in originalMaterial[renderer])
                    meant.Add(original.name);
            for (int i = 0; i < tMaterials.Count; i++)
                if (tMaterials[i].Exists() && (record.matPath == "" || CheckMatMatch(tMaterials[i]!, meant)))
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
        bool changes = record.type switch
        {
            MaterialOpType.SetParamFloat => record.isGlobal || material.HasFloat(id),
            MaterialOpType.SetParamInt => material.HasInt(id),
            MaterialOpType.SetParamColor => record.isGlobal || material.HasColor(id),
            MaterialOpType.SetParamVector => material.HasVector(id),
            MaterialOpType.SetMatTexture => material.HasTexture(id),
            MaterialOpType.EnableKeyWord => material.IsKeywordEnabled(record.paramName) != record.isEnable,
            _ => true,
        };
        if (!changes)
            return;
        Texture? texture = record.type == MaterialOpType.SetMatTexture ? TextureFor(record, renderer, index, id) : null;
        if (record.type == MaterialOpType.SetMatTexture && texture is null)
            return;
        Remember(material, record, id);
        Set(material, id, new(record, texture));
    }

    static void Set(Material material, int id, in Value value)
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

    Texture? TextureFor(in SetMaterialRecord record, Renderer renderer, int index, int id)
    {
        if (record.texturePath != Default)
        {
            if (!opDict.ContainsKey(record.texturePath))
                Trace("RealSetMaterialTexture with no loaded texture, {0}", record.texturePath);
            return Loaded<Texture>(record.texturePath);
        }
        // Materials that were added after the original ones draw the last sub-mesh again.
        Material[] originals = originalMaterial[renderer];
        int place = Math.Min(tMaterials.Take(index).Count(before => !additions.Contains(before)), originals.Length - 1);
        return place < 0 ? null : OriginalTexture(originals[place], id);
    }
}
