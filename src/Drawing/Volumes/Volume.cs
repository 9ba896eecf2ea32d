using System.Diagnostics.CodeAnalysis;

namespace Engine.Rendering;

/// <summary>
/// Applies a profile to cameras: everywhere, or inside a box that turns with its object and whose influence fades out
/// around it. Where several volumes set the same thing, the one of higher priority is blended over the others.
/// </summary>
[ScriptApi]
public class Volume : Component, ICopyHook
{
    public bool isGlobal = true;

    /// <summary>Higher ones are applied later and so win; equal ones apply in the order in which they were enabled.</summary>
    public float priority;

    /// <summary>How much of the profile applies, 0 to 1.</summary>
    public float weight = 1f;

    /// <summary>The box of a local volume, in the object's own space.</summary>
    public Bounds box = new(default, Vector3.one);

    /// <summary>How far outside its box a local volume still has some influence.</summary>
    public float blendDistance;

    /// <summary>Cameras for portraits and the like go without it: see <see cref="Camera.IsForWindow"/>.</summary>
    [NotStored, NoVAzaviz]
    public bool isForWindow;

    /// <summary>The stored profile; changes to it show in every volume that uses it.</summary>
    public VolumeProfile? sharedProfile;

    VolumeProfile? ownProfile;

    /// <summary>This volume's own copy of its profile, made when it is first asked for, and again after null.</summary>
    [AllowNull]
    public VolumeProfile profile
    {
        get => ownProfile ??= sharedProfile?.Copy() ?? new VolumeProfile();
        set => ownProfile = value;
    }

    /// <summary>What the volume applies at present.</summary>
    internal VolumeProfile? AppliedProfile => ownProfile ?? sharedProfile;

    public override void OnEnable() => VolumeManager.Add(this);

    public override void OnDisable() => VolumeManager.Remove(this);

    void ICopyHook.CopiedFrom(Component original, CopiedObjects copies) => ownProfile = ((Volume)original).ownProfile?.Copy();

    /// <summary>The influence at a place in the world, 0 to 1.</summary>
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
        Vector3 local = transform.InverseTransformPoint(position);
        var nearest = Vector3.Max(box.min, Vector3.Min(box.max, local));
        // A box that has been scaled to nothing, or flat, has no inside, though all places lie at 0 there.
        bool isInside = nearest.Equals(local) && transform.World.inverse != Matrix4x4.zero;
        return isInside ? 0f : Vector3.Distance(transform.TransformPoint(nearest), position);
    }
}
