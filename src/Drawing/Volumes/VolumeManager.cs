using System.Runtime.InteropServices;

namespace Engine.Rendering;

/// <summary>Blends the settings of all enabled volumes for one camera at a time.</summary>
public static class VolumeManager
{
    static readonly List<Volume> volumes = [];
    static readonly List<Influence> influences = [];
    static readonly List<Influence> lastInfluences = [];
    static Camera? lastCamera;
    static int lastChanges = -1;

    /// <summary>Gets the settings for the camera of the last update.</summary>
    public static VolumeStack stack { get; } = new();

    /// <summary>
    /// Blends the volumes on the given layers at the position of the trigger. If the trigger is null, only global volumes apply.
    /// If nothing has changed since the last update, the stack keeps its values.
    /// </summary>
    public static void Update(Transform? trigger, LayerMask layerMask, Camera? camera = null)
    {
        influences.Clear();
        foreach (Volume volume in volumes)
        {
            if (!layerMask.Contains(volume.sceneObject.layer) || volume.AppliedProfile is not { } profile)
                continue;
            if (volume.isForWindow && camera is { IsForWindow: false })
                continue;
            float weight =
                trigger is not null ? volume.InfluenceAt(trigger.position)
                : volume.isGlobal ? Mathf.Clamp01(volume.weight)
                : 0f;
            if (weight <= 0f)
                continue;
            Insert(new(profile, weight, volume.priority));
            foreach (VolumeComponent component in profile.components)
                component.DetectReplacedSettings();
        }

        bool hasChanged = lastChanges != VolumeParameter.ChangeCount || lastCamera != camera || !IsUnchanged();
        stack.Dirty = hasChanged;
        if (!hasChanged)
            return;
        lastChanges = VolumeParameter.ChangeCount;
        lastCamera = camera;
        lastInfluences.Clear();
        lastInfluences.AddRange(influences);
        Blend();
    }

    internal static void Add(Volume volume) => volumes.Add(volume);

    internal static void Remove(Volume volume) => volumes.Remove(volume);

    static void Blend()
    {
        stack.Reset();
        foreach (Influence influence in influences)
        {
            foreach (VolumeComponent component in influence.Profile.components)
            {
                if (component.active)
                    stack.Apply(component, influence.Weight);
            }
        }
    }

    /// <summary>Inserts a volume by priority, after volumes with equal priority.</summary>
    static void Insert(Influence influence)
    {
        int index = influences.Count;
        while (index > 0 && influences[index - 1].Priority > influence.Priority)
            index--;
        influences.Insert(index, influence);
    }

    static bool IsUnchanged() => CollectionsMarshal.AsSpan(influences).SequenceEqual(CollectionsMarshal.AsSpan(lastInfluences));

    readonly record struct Influence(VolumeProfile Profile, float Weight, float Priority);
}
