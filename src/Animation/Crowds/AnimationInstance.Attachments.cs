using Engine;

namespace VoskPallad;

// The objects that the character carries.
public sealed partial class AnimationInstance
{
    readonly List<AnimationInstance> listAttachment = [];

    /// <summary>Attaches an object to a bone. From then on, it is drawn with the character.</summary>
    public void Attach(string boneName, AnimationInstance attachment)
    {
        SetUp();
        attachment.SetUp();
        int bone = Array.FindIndex(allTransforms, transform => transform.Exists() && transform.name == boneName);
        string? error =
            bone < 0 ? "bone name not found"
            : attachment.lodInfo is not { vextexCacheList.Length: > 0 } ? "attachment is empty"
            : lodInfo is not { skinnedMeshRenderer.Length: > 0 } ? "parent has no bones"
            : IsCarriedBy(attachment) ? "attachment carries the parent"
            : null;
        if (error is not null)
        {
            Debug.LogError($"[AnimationInstance] {error}", this);
            return;
        }
        attachment.parentInstance?.Deattach(attachment);
        attachment.parentInstance = this;
        if (!isActiveAndEnabled)
            attachment.sceneObject.SetActive(false);
        attachment.visible = attachment.isActiveAndEnabled;
        listAttachment.Add(attachment);
        AnimationInstanceMgr.Instance.AddMeshVertex(
            attachment.protoTypeName,
            attachment.lodInfo!,
            [],
            [],
            attachment.bonePerVertex,
            new BoneAttachment(this, bone, bindPoses[bone])
        );
    }

    /// <summary>Detaches an object. It is not visible until it is attached again.</summary>
    public void Deattach(AnimationInstance attachment)
    {
        if (!listAttachment.Remove(attachment))
            return;
        attachment.parentInstance = null;
        // The object was deactivated together with the character.
        if (!isActiveAndEnabled && attachment.Exists())
            attachment.sceneObject.SetActive(true);
        attachment.visible = false;
    }

    /// <summary>Returns whether this instance is the other one or is carried by it, directly or indirectly.</summary>
    bool IsCarriedBy(AnimationInstance other) => this == other || parentInstance?.IsCarriedBy(other) == true;
}
