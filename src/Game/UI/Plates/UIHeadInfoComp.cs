using Engine;
using Engine.UI;
using ScriptHost;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Positions a name plate over the head of its character. The plate is visible while the head is in front of the camera, within
/// the screen margins and not in the fog. Two states of the plate's animator show and hide it.
/// </summary>
[ScriptApi]
[UpdateOrder(UpdateOrderAttribute.Followers + 1)]
public sealed class UIHeadInfoComp : Component
{
    Camera? camera;
    Camera? uiCamera;
    Transform? ui_head;
    Animator? curAnim;
    Vector3 screenPoint;
    bool isShown;

    /// <summary>Whether the next update must set the state of the plate, even if it seems unchanged.</summary>
    bool mustSetState;

    /// <summary>The number of restarts of the plate's animator when its state was last set.</summary>
    int animatorRestarts;

    [NotStored]
    public string _name = "";

    /// <summary>The name plate. A copy of the character needs a separate plate.</summary>
    [NotStored]
    public RectTransform? UIprefab;

    /// <summary>The distance from the head up to the plate, in units of its canvas.</summary>
    public float UIHeadInfoPosOffeset;

    /// <summary>Not used by the component. Scripts can store a value here.</summary>
    public float UIHeadInfoPosOffesetTrack;

    /// <summary>The distance from the left edge of the screen within which the plate is hidden.</summary>
    public float HorizontalLMarginOffeset;

    /// <summary>The distance from the right edge of the screen within which the plate is hidden.</summary>
    public float HorizontalRMarginOffeset;

    /// <summary>The distance from the upper edge of the screen within which the plate is hidden.</summary>
    public float VerticalUMarginOffeset;

    /// <summary>The distance from the lower edge of the screen within which the plate is hidden.</summary>
    public float VerticalDMarginOffeset;

    /// <summary>The minimum fog value that hides the plate. 0 stands for the fog value of unexplored areas.</summary>
    public int FogThreshold;

    [NotStored]
    public FogTextureData? fogTextureData;
    public string AnimatorInName = "npc_info_in";
    public string AnimatorOutName = "npc_info_out";

    public override void Start() => HotFix.Replaces(408, this);

    /// <param name="uiPrefab">The name plate. Its object has the animator.</param>
    /// <param name="offsets">The screen margins: left, right, upper, lower.</param>
    /// <param name="fogdata">The fog that hides characters, or null.</param>
    public void SetParam(
        string name,
        RectTransform uiPrefab,
        float uiHeadInfoPosOffeset,
        string anim_in_name,
        string anim_out_name,
        float[] offsets,
        FogTextureData? fogdata
    )
    {
        if (HotFix.Replaces(413, this, name, uiPrefab, uiHeadInfoPosOffeset, anim_in_name, anim_out_name, offsets, fogdata))
            return;
        (_name, UIprefab, UIHeadInfoPosOffeset) = (name, uiPrefab, uiHeadInfoPosOffeset);
        (AnimatorInName, AnimatorOutName) = (anim_in_name, anim_out_name);
        HorizontalLMarginOffeset = offsets[0];
        HorizontalRMarginOffeset = offsets[1];
        VerticalUMarginOffeset = offsets[2];
        VerticalDMarginOffeset = offsets[3];
        mustSetState = true;
        curAnim = uiPrefab.GetComponent<Animator>();
        fogTextureData = fogdata;
    }

    public override void OnEnable()
    {
        if (HotFix.Replaces(410, this))
            return;
        mustSetState = true;
    }

    public override void OnDisable()
    {
        if (HotFix.Replaces(414, this))
            return;
        ShowNpcName(false);
    }

    public override void LateUpdate()
    {
        if (HotFix.Replaces(409, this))
            return;
        UpdateHeadInfo();
    }

    public void UpdateHeadInfo()
    {
        if (HotFix.Replaces(411, this) || !FindCameras())
            return;
        // The head marker may belong to a model that is still being loaded or was exchanged.
        if (!PlateUtility.IsActivePart(this, ui_head))
            ui_head =
                PlateUtility.FindObject(this, GameObjectExtend.HeadMarker)
                ?? PlateUtility.FindObject(this, GameObjectExtend.HeadMarker, includeInactive: true);
        Vector3 head = (ui_head ?? transform).position;
        screenPoint = camera!.WorldToScreenPoint(head);
        ShowNpcName(PositionPlate(head) && fogTextureData?.HasFog(head, FogThreshold) != true);
    }

    /// <summary>Shows or hides the plate if its state has changed.</summary>
    public void ShowNpcName(bool state)
    {
        if (HotFix.Replaces(412, this, state) || !curAnim.Exists())
            return;
        if (!curAnim.sceneObject.activeInHierarchy)
        {
            mustSetState = true;
            return;
        }
        bool isNew = mustSetState || animatorRestarts != curAnim.restartCount;
        if (!isNew && state == isShown)
            return;
        // Skip the hide animation if the plate was not visible.
        curAnim.Play(state ? AnimatorInName : AnimatorOutName, 0, state || isShown && !isNew ? 0f : 1f);
        (mustSetState, isShown, animatorRestarts) = (false, state, curAnim.restartCount);
    }

    bool FindCameras()
    {
        camera = Camera.main;
        if (!uiCamera.Exists())
            uiCamera = PlateUtility.FindUICamera();
        return camera is not null && uiCamera is not null;
    }

    /// <summary>
    /// Moves the plate over the head. Returns whether the plate is visible there. If the head is behind the camera, the plate
    /// does not move.
    /// </summary>
    bool PositionPlate(Vector3 head)
    {
        if (!UIprefab.Exists() || UIprefab.parent is not RectTransform layer || !IsInFrontOfCamera(head))
            return false;
        if (
            PlateUtility.GetParentCanvas(UIprefab) is not { } canvas
            || !layer.ScreenPointToLocalPoint(
                new(screenPoint.x, screenPoint.y),
                PlateUtility.GetCanvasCamera(canvas, uiCamera),
                out Vector2 localPoint
            )
        )
            return false;
        localPoint.y += UIHeadInfoPosOffeset;
        UIprefab.localPosition = new(localPoint.x, localPoint.y, UIprefab.localPosition.z);
        return IsWithinMargins(localPoint - layer.rect.center, layer.rect.size * 0.5f);
    }

    bool IsInFrontOfCamera(Vector3 head)
    {
        Vector3 direction = head - camera!.transform.position;
        return Vector3.Dot(camera.transform.forward, direction) > 0f || direction.normalized.Equals(Vector3.zero);
    }

    bool IsWithinMargins(Vector2 point, Vector2 halfSize) =>
        (point.y >= 0f ? halfSize.y > point.y + VerticalUMarginOffeset : halfSize.y > VerticalDMarginOffeset - point.y)
        && (point.x >= 0f ? halfSize.x > point.x + HorizontalRMarginOffeset : halfSize.x > HorizontalLMarginOffeset - point.x);
}
