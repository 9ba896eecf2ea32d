using System.Runtime.InteropServices;
using Engine;
using VoskPallad.Internal;

namespace VoskPallad;

/// <summary>
/// Manages and draws crowds: characters whose poses are baked into textures. All characters with the same mesh and materials are
/// drawn together, up to <see cref="instancePackageSize"/> in a draw call.
/// </summary>
public sealed partial class AnimationInstanceMgr : Singleton<AnimationInstanceMgr>
{
    const int reserveAnimationInstanceNum = 1000;

    readonly List<AnimationInstance> aniInstanceList = new(reserveAnimationInstanceNum);

    [NotStored]
    public int instancePackageSize = 200;

    /// <summary>The poses of all prototypes in the order in which they were loaded.</summary>
    [NotStored]
    public readonly List<AnimationTexture> animationTextureList = [];

    [NotStored]
    public bool drawShadow = true;

    /// <summary>Whether crowds are enabled. If not, their characters deactivate themselves.</summary>
    [NotStored]
    public bool useInstancing = true;

    /// <summary>
    /// Whether the CPU blends the poses of each character once per frame instead of the GPU for each vertex. The value only
    /// affects poses that are loaded later.
    /// </summary>
    [NotStored]
    public bool blendsPoses = Screen.window is { Driver.IsSoftware: true };

    /// <summary>Gets the number of characters and carried objects that are not hidden in this frame.</summary>
    public int activeInstanceCount { get; private set; }
    public LayerMask activeLayers { get; private set; }

    public static AnimationInstanceMgr GetInstance() => Instance;

    /// <summary>Returns whether any character of a crowd is drawn in this frame.</summary>
    public static bool IsActive() => HasInstance && Instance.activeInstanceCount > 0;

    public void SetShadowEnable(bool enable) => drawShadow = enable;

    public override void OnEnable() => Frame.Animation.Add(ApplyBoneMatrix);

    public override void OnDisable()
    {
        Frame.Animation.Remove(ApplyBoneMatrix);
        Clear();
    }

    /// <summary>Adds an object with an <see cref="AnimationInstance"/> to the crowd.</summary>
    public void AddInstance(SceneObject character)
    {
        if (character.GetComponent<AnimationInstance>() is not { } instance)
            Debug.LogError("[Animation Instance] add instance failed, the obj is not AnimationInstance");
        else if (instance.InitAnimation())
            aniInstanceList.Add(instance);
    }

    public void RemoveInstance(AnimationInstance instance)
    {
        if (!aniInstanceList.Remove(instance))
            Debug.LogError("[Animation Instance] remove instance failed");
    }

    /// <summary>Removes all characters and releases the cached meshes and materials.</summary>
    public void Clear()
    {
        aniInstanceList.Clear();
        foreach (VertexCache cache in vertexCachePool.Values)
            cache.Free();
        vertexCachePool.Clear();
        activeInstanceCount = 0;
    }

    /// <summary>Creates a copy of a character at the origin of the world.</summary>
    public SceneObject CreateInstance(SceneObject prototype)
    {
        SceneObject copy = Engine.Object.Instantiate(prototype, Vector3.zero, Quaternion.identity);
        if (copy.GetComponent<AnimationInstance>() is { } instance)
            instance.protoTypeName = prototype.GetComponent<AnimationInstance>()!.protoTypeName;
        return copy;
    }

    /// <summary>Advances the animations of all characters and collects the visible ones.</summary>
    void ApplyBoneMatrix()
    {
        foreach (VertexCache cache in vertexCachePool.Values)
        foreach (MaterialBlock block in cache.instanceBlockList.Values)
        foreach (InstancePackages packages in block.packageList)
            packages.Clear();
        foreach (AnimationTexture poses in animationTextureList)
        foreach (BlendedPoses blendedPoses in poses.blendedPoses)
            blendedPoses.Clear();
        (activeInstanceCount, activeLayers) = (0, default);
        int layers = 0;
        foreach (AnimationInstance instance in CollectionsMarshal.AsSpan(aniInstanceList))
        {
            if (!instance.Exists() || !instance.isDrawable)
                continue;
            if (instance.applyRootMotion)
                ApplyRootMotion(instance);
            instance.UpdateAnimation();
            if (!instance.isVisible)
                continue;
            activeInstanceCount++;
            layers |= 1 << instance.sceneObject.layer;
            AddToBatches(instance);
        }
        activeLayers = layers;
        foreach (AnimationTexture poses in animationTextureList)
        foreach (BlendedPoses blendedPoses in poses.blendedPoses)
            blendedPoses.Upload();
    }

    void AddToBatches(AnimationInstance instance)
    {
        // Attached objects are drawn with the pose and at the position of their character.
        AnimationInstance carrier = instance.parentInstance ?? instance;
        ref readonly Matrix4x4 matrix = ref carrier.worldTransform.World;
        Matrix4x4 previousMatrix = instance.lastDrawnMatrix ?? matrix;
        instance.lastDrawnMatrix = matrix;
        int texture = Math.Max(carrier.aniTextureIndex, 0);
        Vector4 values = carrier.shaderValues;
        if (carrier.bakedPoses is { blendedPoses.Length: > 0 } poses)
            values = poses.blendedPoses[texture].Add(values);
        LodInfo lods = instance.lodInfo!;
        for (int i = 0; i < lods.materialBlockList.Length; i++)
            if (lods.materialBlockList[i] is { } block)
                block.GetPackages(texture, lods.vextexCacheList[i]!).Add(matrix, previousMatrix, values, instancePackageSize);
    }

    /// <summary>Moves and rotates a character according to its animation.</summary>
    static void ApplyRootMotion(AnimationInstance instance)
    {
        float seconds = Time.deltaTime * instance.speed;
        if (seconds == 0f || instance.GetCurrentAnimationInfo() is not { rootMotion: true } animation)
            return;
        int frame = (int)instance.curFrame;
        if (frame + 1 >= animation.totalFrame)
            return;
        float fraction = Math.Clamp(instance.curFrame - frame, 0f, 1f);
        var angularVelocity = Vector3.Lerp(animation.angularVelocity[frame], animation.angularVelocity[frame + 1], fraction);
        var velocity = Vector3.Lerp(animation.velocity[frame], animation.velocity[frame + 1], fraction);
        Transform transform = instance.worldTransform;
        Quaternion rotation = transform.localRotation * Quaternion.Euler(angularVelocity * seconds);
        transform.localRotation = rotation;
        transform.localPosition += rotation * (velocity * seconds);
    }
}
