using System.Runtime.InteropServices;
using Engine;
using VoskPallad.Internal;

namespace VoskPallad;

/// <summary>
/// Draws crowds: figures whose poses were baked into textures. All that show the same mesh and materials are drawn together, as many
/// in one draw as <see cref="instancePackageSize"/>.
/// </summary>
public sealed partial class AnimationInstanceMgr : Singleton<AnimationInstanceMgr>
{
    const int reserveAnimationInstanceNum = 1000;

    readonly List<AnimationInstance> aniInstanceList = new(reserveAnimationInstanceNum);

    [NotStored]
    public int instancePackageSize = 200;

    /// <summary>The poses of all prototypes, in the order in which they were loaded.</summary>
    [NotStored]
    public readonly List<AnimationTexture> animationTextureList = [];

    [NotStored]
    public bool drawShadow = true;

    /// <summary>Without it there are no crowds: their figures switch themselves off.</summary>
    [NotStored]
    public bool useInstancing = true;

    /// <summary>Figures whose poses are loaded from now on blend them once in a frame, in the place of their vertices.</summary>
    [NotStored]
    public bool blendsPoses = Screen.window is { Driver.IsSoftware: true };

    /// <summary>How many figures can be seen in this frame, and on which layers they are.</summary>
    public int activeInstanceCount { get; private set; }
    public LayerMask activeLayers { get; private set; }

    public static AnimationInstanceMgr GetInstance() => Instance;

    /// <summary>True while there is something to draw.</summary>
    public static bool IsActive() => HasInstance && Instance.activeInstanceCount > 0;

    public void SetShadowEnable(bool enable) => drawShadow = enable;

    public override void OnEnable() => Frame.Animation.Add(ApplyBoneMatrix);

    public override void OnDisable()
    {
        Frame.Animation.Remove(ApplyBoneMatrix);
        Clear();
    }

    /// <summary>Takes up an object that is set up to be part of a crowd.</summary>
    public void AddInstance(SceneObject added)
    {
        if (added.GetComponent<AnimationInstance>() is not { } instance)
            Debug.LogError("[Animation Instance] add instance failed, the obj is not AnimationInstance");
        else if (instance.InitAnimation())
            aniInstanceList.Add(instance);
    }

    public void RemoveInstance(AnimationInstance instance)
    {
        if (!aniInstanceList.Remove(instance))
            Debug.LogError("[Animation Instance] remove instance failed");
    }

    /// <summary>Forgets all figures and what was made to draw them.</summary>
    public void Clear()
    {
        aniInstanceList.Clear();
        foreach (VertexCache cache in vertexCachePool.Values)
            cache.Free();
        vertexCachePool.Clear();
        activeInstanceCount = 0;
    }

    /// <summary>A copy of a figure, in the middle of the world.</summary>
    public SceneObject CreateInstance(SceneObject prototype)
    {
        SceneObject made = Engine.Object.Instantiate(prototype, Vector3.zero, Quaternion.identity);
        if (made.GetComponent<AnimationInstance>() is { } instance)
            instance.protoTypeName = prototype.GetComponent<AnimationInstance>()!.protoTypeName;
        return made;
    }

    /// <summary>Moves all figures on by a frame, and notes those that can be seen.</summary>
    void ApplyBoneMatrix()
    {
        foreach (VertexCache cache in vertexCachePool.Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
        foreach (InstancePackages packages in block.packageList)
            packages.Clear();
        foreach (AnimationTexture poses in animationTextureList)
        foreach (BlendedPoses blended in poses.blended)
            blended.Clear();
        (activeInstanceCount, activeLayers) = (0, default);
        int layers = 0;
        foreach (AnimationInstance instance in CollectionsMarshal.AsSpan(aniInstanceList))
        {
            if (!instance.Exists() || !instance.takesPart)
                continue;
            if (instance.applyRootMotion)
                ApplyRootMotion(instance);
            instance.UpdateAnimation();
            if (!instance.isSeen)
                continue;
            activeInstanceCount++;
            layers |= 1 << instance.sceneObject.layer;
            Show(instance);
        }
        activeLayers = layers;
        foreach (AnimationTexture poses in animationTextureList)
        foreach (BlendedPoses blended in poses.blended)
            blended.Send();
    }

    void Show(AnimationInstance instance)
    {
        // What is attached to a figure is drawn in its pose, and at its place.
        AnimationInstance posed = instance.parentInstance ?? instance;
        ref readonly Matrix4x4 place = ref posed.worldTransform.World;
        Matrix4x4 before = instance.shownPlace ?? place;
        instance.shownPlace = place;
        int texture = Math.Max(posed.aniTextureIndex, 0);
        Vector4 values = posed.shaderValues;
        if (posed.poses is { blended.Length: > 0 } poses)
            values = poses.blended[texture].Add(values);
        LodInfo looks = instance.lodInfo!;
        for (int i = 0; i < looks.materialBlockList.Length; i++)
            if (looks.materialBlockList[i] is { } block)
                block.PackagesOf(texture, looks.vextexCacheList[i]!).Add(place, before, values, instancePackageSize);
    }

    /// <summary>Lets a figure go and turn as its animation does.</summary>
    static void ApplyRootMotion(AnimationInstance instance)
    {
        float seconds = Time.deltaTime * instance.speed;
        if (seconds == 0f || instance.GetCurrentAnimationInfo() is not { rootMotion: true } animation)
            return;
        int frame = (int)instance.curFrame;
        if (frame + 1 >= animation.totalFrame)
            return;
        float along = Math.Clamp(instance.curFrame - frame, 0f, 1f);
        var turn = Vector3.Lerp(animation.angularVelocity[frame], animation.angularVelocity[frame + 1], along);
        var way = Vector3.Lerp(animation.velocity[frame], animation.velocity[frame + 1], along);
        Transform transform = instance.worldTransform;
        Quaternion rotation = transform.localRotation * Quaternion.Euler(turn * seconds);
        transform.localRotation = rotation;
        transform.localPosition += rotation * (way * seconds);
    }
}
