/*
 * Keeps shader values for one UI element and copies them into that element's private material
 * whenever its mesh is rebuilt. OnCreate calls InitMaterial, which clones the source material and
 * assigns the clone to the image or label. Each property setter stores its value and marks the
 * vertices dirty; the rebuild that follows calls ModifyMesh, which pushes all values through
 * SetMaterialParam. Until InitMaterial has found both a source material and an element, values are
 * only stored and ModifyMesh does nothing.
 */
using Engine;
using Engine.UI;

namespace UITest;

/// <summary>
/// Gives an image or a label its own copy of a material with the shader "UI/vx_common" and writes the properties of this
/// component to it. Animation clips can animate these properties.
/// </summary>
public sealed class UIShaderParamHelper_vx_common_shader : MeshEffect
{
    [Stored]
    Material? _UIMaterial;

    /// <summary>
    /// Derived by InitMaterial from the components present, so it is not stored. It is also false
    /// when there is neither an image nor a label.
    /// </summary>
    [NotStored]
    public bool isImage;

    /// <summary>
    /// Changing this field or the ones below directly does not reach the material until the next
    /// mesh rebuild; the setters request one.
    /// </summary>
    [Stored]
    Color _TintColor;

    [Stored]
    float _EmissionGain;

    [Stored]
    float _NoiseUSpeed;

    [Stored]
    float _NoiseVSpeed;

    [Stored]
    float _MainTexNoiseIntensity;

    [Stored]
    Color _FlowColor;

    [Stored]
    float _FlowColorGain;

    [Stored]
    float _FlowNoiseIntensity;

    [Stored]
    float _FlowUSpeed;

    [Stored]
    float _FlowVSpeed;

    [Stored]
    float _MaskUOffset;

    [Stored]
    float _MaskVOffset;

    [Stored]
    float _MaskNoiseIntensity;

    [Stored]
    float _DissIntensity;

    [Stored]
    float _EdgeSoftness;

    [Stored]
    Color _DissolveColor;

    [Stored]
    float _DissEdgeRange;

    /// <summary>The element's own copy of <see cref="UIMaterial"/>.</summary>
    [NotStored]
    public Material? material;

    /// <summary>Gets or sets the material that <see cref="InitMaterial"/> copies for the element.</summary>
    public Material? UIMaterial
    {
        get => _UIMaterial;
        // This requests a rewrite of the values but does not replace the element's current copy;
        // only InitMaterial makes a copy.
        set => Set(ref _UIMaterial, value);
    }

    public Color TintColor
    {
        get => _TintColor;
        set => Set(ref _TintColor, value);
    }

    public float EmissionGain
    {
        get => _EmissionGain;
        set => Set(ref _EmissionGain, value);
    }

    public float NoiseUSpeed
    {
        get => _NoiseUSpeed;
        set => Set(ref _NoiseUSpeed, value);
    }

    public float NoiseVSpeed
    {
        get => _NoiseVSpeed;
        set => Set(ref _NoiseVSpeed, value);
    }

    public float MainTexNoiseIntensity
    {
        get => _MainTexNoiseIntensity;
        set => Set(ref _MainTexNoiseIntensity, value);
    }

    public Color FlowColor
    {
        get => _FlowColor;
        set => Set(ref _FlowColor, value);
    }

    public float FlowColorGain
    {
        get => _FlowColorGain;
        set => Set(ref _FlowColorGain, value);
    }

    public float FlowNoiseIntensity
    {
        get => _FlowNoiseIntensity;
        set => Set(ref _FlowNoiseIntensity, value);
    }

    public float FlowUSpeed
    {
        get => _FlowUSpeed;
        set => Set(ref _FlowUSpeed, value);
    }

    public float FlowVSpeed
    {
        get => _FlowVSpeed;
        set => Set(ref _FlowVSpeed, value);
    }

    public float MaskUOffset
    {
        get => _MaskUOffset;
        set => Set(ref _MaskUOffset, value);
    }

    public float MaskVOffset
    {
        get => _MaskVOffset;
        set => Set(ref _MaskVOffset, value);
    }

    public float MaskNoiseIntensity
    {
        get => _MaskNoiseIntensity;
        set => Set(ref _MaskNoiseIntensity, value);
    }

    public float DissIntensity
    {
        get => _DissIntensity;
        set => Set(ref _DissIntensity, value);
    }

    public float EdgeSoftness
    {
        get => _EdgeSoftness;
        set => Set(ref _EdgeSoftness, value);
    }

    public Color DissolveColor
    {
        get => _DissolveColor;
        set => Set(ref _DissolveColor, value);
    }

    public float DissEdgeRange
    {
        get => _DissEdgeRange;
        set => Set(ref _DissEdgeRange, value);
    }

    public override void OnCreate()
    {
        InitMaterial();
        base.OnCreate();
    }

    public override void OnDestroy()
    {
        // The copy was created by this component, so it is destroyed here; the source material is
        // left alone.
        Destroy(material);
        base.OnDestroy();
    }

    /// <summary>Creates the element's own copy of the material and assigns it.</summary>
    public void InitMaterial()
    {
        if (!_UIMaterial.Exists())
            return;
        // An image takes precedence: a label is looked up only if there is no image.
        Graphic? element = GetComponent<Image>();
        isImage = element is not null;
        element ??= GetComponent<Label>();
        if (element is null)
            return;
        element.material = material = new(_UIMaterial);
        // The keyword is on for a label and off for an image, whatever its state in the source
        // material.
        material.SetKeyword("_LETTERS", !isImage);
    }

    /// <summary>
    /// Reads the material from the element itself, so the result can differ from the field if
    /// something else was assigned later. Null without an image or label.
    /// </summary>
    public Material? GetMaterial() => (GetComponent<Image>() ?? (Graphic?)GetComponent<Label>())?.material;

    /// <summary>
    /// The mesh stays unchanged; the rebuild only serves as the moment to write the values.
    /// </summary>
    public override void ModifyMesh(MeshBuilder vh)
    {
        if (!IsActive() || !_UIMaterial.Exists() || !material.Exists())
            return;
        SetMaterialParam(material);
        // An image may be rendered with a material other than the assigned copy. That one needs
        // the values too, or changes would not be visible.
        if (isImage && graphic?.materialForRendering is { } renderingMaterial && renderingMaterial != material)
            SetMaterialParam(renderingMaterial);
    }

    /// <summary>
    /// The parameter hides the field of the same name, so the writes go to whichever material the
    /// caller passes.
    /// </summary>
    public void SetMaterialParam(Material material)
    {
        material.SetColor("_TintColor", _TintColor);
        material.SetFloat("_EmissionGain", _EmissionGain);
        material.SetFloat("_NoiseUSpeed", _NoiseUSpeed);
        material.SetFloat("_NoiseVSpeed", _NoiseVSpeed);
        material.SetFloat("_MainTexNoiseIntensity", _MainTexNoiseIntensity);
        material.SetColor("_FlowColor", _FlowColor);
        material.SetFloat("_FlowColorGain", _FlowColorGain);
        material.SetFloat("_FlowNoiseIntensity", _FlowNoiseIntensity);
        material.SetFloat("_FlowUSpeed", _FlowUSpeed);
        material.SetFloat("_FlowVSpeed", _FlowVSpeed);
        material.SetFloat("_MaskUOffset", _MaskUOffset);
        material.SetFloat("_MaskVOffset", _MaskVOffset);
        material.SetFloat("_MaskNoiseIntensity", _MaskNoiseIntensity);
        material.SetFloat("_DissIntensity", _DissIntensity);
        material.SetFloat("_EdgeSoftness", _EdgeSoftness);
        // The only value whose shader property is named differently from its field.
        material.SetColor("_DissolveEdgeColor", _DissolveColor);
        material.SetFloat("_DissEdgeRange", _DissEdgeRange);
    }

    /// <summary>Writes the properties to the material again in this frame.</summary>
    public void _SetDirty() => graphic?.SetVerticesDirty();

    /// <summary>
    /// Does not compare old and new values, so assigning an equal value also causes a rebuild.
    /// </summary>
    void Set<T>(ref T field, T value)
    {
        field = value;
        _SetDirty();
    }
}
