using System.Diagnostics.CodeAnalysis;

namespace Engine.Rendering;

/// <summary>
/// Applies a profile of settings to cameras: everywhere, or inside a box that moves with the object. Around the box, the
/// settings fade out. If several volumes override the same setting, the one with the highest priority is applied last.
/// </summary>
[ScriptApi]
public class Volume : Component, ICopyHook
{
    public bool isGlobal = true;

    /// <summary>
    /// The priority. Volumes with higher values override volumes with lower ones; at equal priority, the most recently enabled
    /// volume takes precedence.
    /// </summary>
    public float priority;

    /// <summary>The strength of the profile, from 0 to 1.</summary>
    public float weight = 1f;

    /// <summary>The box of a local volume in local space.</summary>
    public Bounds box = new(default, Vector3.one);

    /// <summary>The distance from the box within which a local volume fades out.</summary>
    public float blendDistance;

    /// <summary>
    /// Whether the volume only affects the window's main view, not cameras for portraits and similar images. See
    /// <see cref="Camera.IsForWindow"/>.
    /// </summary>
    [NotStored, NoVAzaviz]
    public bool isForWindow;

    /// <summary>The shared profile. Changes affect all volumes that use it.</summary>
    public VolumeProfile? sharedProfile;

    VolumeProfile? ownProfile;

    /// <summary>
    /// Gets or sets this volume's own profile. It is created on first access as a copy of the shared profile. Setting null
    /// removes it.
    /// </summary>
    [AllowNull]
    public VolumeProfile profile
    {
        get => ownProfile ??= sharedProfile?.Copy() ?? new VolumeProfile();
        set => ownProfile = value;
    }

    /// <summary>Gets the profile that is currently applied, or null.</summary>
    internal VolumeProfile? AppliedProfile => ownProfile ?? sharedProfile;

    public override void OnEnable() => VolumeManager.Add(this);

    public override void OnDisable() => VolumeManager.Remove(this);

    void ICopyHook.OnCopied(Component original, CopyMap copies) => ownProfile = ((Volume)original).ownProfile?.Copy();

    /// <summary>Returns the strength of the volume at a world position, from 0 to 1.</summary>
    internal float InfluenceAt(Vector3 position)
    {
        float influence = Mathf.Clamp01(weight);
        if (isGlobal || influence == 0f)
            return influence;
        float distance = DistanceTo(position);
        if (distance == 0f)
            return influence;
        return distance < blendDistance ? influence * (1f - distance / blendDistance) : 0f;
    }

    float DistanceTo(Vector3 position)
    {
        Vector3 localPosition = transform.InverseTransformPoint(position);
        var nearest = Vector3.Max(box.min, Vector3.Min(box.max, localPosition));
        // A box with a scale of zero contains no point, although all points have the local position 0.
        bool isInside = nearest.Equals(localPosition) && transform.World.inverse != Matrix4x4.zero;
        return isInside ? 0f : Vector3.Distance(transform.TransformPoint(nearest), position);
    }
}
