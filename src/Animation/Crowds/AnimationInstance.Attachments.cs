using Engine;

namespace VoskPallad;

// What it carries.
public sealed partial class AnimationInstance
{
    readonly List<AnimationInstance> listAttachment = [];

    /// <summary>Hangs a thing on a bone: from then on it is drawn with the figure.</summary>
    public void Attach(string boneName, AnimationInstance attachment)
    {
        SetUp();
        attachment.SetUp();
        int bone = Array.FindIndex(allTransforms, transform => transform.Exists() && transform.name == boneName);
        string? fault =
            bone < 0 ? "bone name not found"
            : attachment.lodInfo is not { vextexCacheList.Length: > 0 } ? "attachment is empty"
            : lodInfo is not { skinnedMeshRenderer.Length: > 0 } ? "parent has no bones"
            : IsCarriedBy(attachment) ? "attachment carries the parent"
            : null;
        if (fault is not null)
        {
            Debug.LogError($"[AnimationInstance] {fault}", this);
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
            new AttachmentPlace(this, bone, bindPoses[bone])
        );
    }

    /// <summary>Takes a thing away from the figure. Nobody sees it until it is attached again.</summary>
    public void Deattach(AnimationInstance attachment)
    {
        if (!listAttachment.Remove(attachment))
            return;
        attachment.parentInstance = null;
        // It was switched off with the figure.
        if (!isActiveAndEnabled && attachment.Exists())
            attachment.sceneObject.SetActive(true);
        attachment.visible = false;
    }

    /// <summary>It is the other one itself, or hangs on it in the end.</summary>
    bool IsCarriedBy(AnimationInstance other) => this == other || parentInstance?.IsCarriedBy(other) == true;
}
