/*
 * Turns arguments that scripts can easily pass, such as separate coordinates, integer ease values
 * and script delegates, into calls of the engine's tween system. Image and scroll view methods
 * hand a getter and a setter to TweenValue, transform methods call the matching engine tween, and
 * anchored moves and typing build a Tween object and call Begin on it. The RectTransform variants
 * for moves and paths forward to the Transform methods. Starting a tween returns nothing, so a
 * script stops it later through a kill method on the same object.
 */
using Ambrix.XMultilanguage;
using Engine;
using Engine.Tweens;
using Engine.UI;

namespace VoskPallad;

/// <summary>Called when a tween has finished.</summary>
public delegate void CommonCallBack();

/// <summary>Called with the index of the point that a tween along a path has reached.</summary>
public delegate void PointChangeCallBack(int idx);

/// <summary>
/// Methods with which scripts start tweens on objects. Durations are in seconds, and <c>ease</c> is a value of
/// <see cref="Ease"/>. Several tweens can run on the same object. The methods for stopping end all tweens of an object at their
/// current values and do not call the callbacks.
/// </summary>
public static class DoTweenExtension
{
    /// <summary>
    /// The setter takes the image's current color at every step and replaces just the alpha, so
    /// changes that other code makes to red, green or blue during the fade are kept.
    /// </summary>
    public static void DoFadeTween(this Image image, float alpha, float duration, int ease, CommonCallBack? cb) =>
        image.TweenValue(
            () => image.color.a,
            a => image.color = image.color with { a = a },
            alpha,
            duration,
            (Ease)ease,
            completed: ToAction(cb)
        );

    /// <param name="time_scale">Whether the tween uses unscaled time.</param>
    public static void DoImageFillAmount(
        this Image image,
        float endValue,
        float duration,
        int ease,
        bool time_scale,
        CommonCallBack? cb
    ) =>
        image.TweenValue(
            () => image.fillAmount,
            value => image.fillAmount = value,
            endValue,
            duration,
            (Ease)ease,
            time_scale,
            ToAction(cb)
        );

    /// <summary>
    /// Fades and fill tweens both run on the image itself, so this stops both kinds together.
    /// </summary>
    public static void DoImageKill(this Image image) => image.KillTweens();

    /// <summary>
    /// The coordinates are a world position. They are a destination, not an offset from the current
    /// position.
    /// </summary>
    public static void DoMoveTween(
        this Transform transform,
        float x,
        float y,
        float z,
        float duration,
        int ease,
        CommonCallBack? cb
    ) => transform.TweenPosition(new(x, y, z), duration, (Ease)ease, completed: ToAction(cb));

    /// <summary>
    /// The destination is relative to the parent, so the object still follows a parent that moves
    /// during the tween.
    /// </summary>
    public static void DoLocalMoveTween(
        this Transform transform,
        float x,
        float y,
        float z,
        float duration,
        int ease,
        CommonCallBack? cb
    ) => transform.TweenLocalPosition(new(x, y, z), duration, (Ease)ease, completed: ToAction(cb));

    /// <summary>
    /// There is no callback parameter, so the caller is not told when the rotation ends. The same
    /// holds for DoLocalRotateTween.
    /// </summary>
    public static void DoRotateTween(this Transform transform, float x, float y, float z, float duration, int ease) =>
        transform.TweenRotation(new(x, y, z), duration, (Ease)ease);

    public static void DoLocalRotateTween(this Transform transform, float x, float y, float z, float duration, int ease) =>
        transform.TweenLocalRotation(new(x, y, z), duration, (Ease)ease);

    /// <summary>
    /// The coordinates are the point to look at, not angles. No ease can be passed, so the engine's
    /// default applies.
    /// </summary>
    public static void DoLookAtTween(
        this Transform transform,
        float x,
        float y,
        float z,
        float duration,
        int axisConstraint,
        Vector3 up,
        CommonCallBack? cb
    ) => transform.TweenLookAt(new(x, y, z), duration, (AxisConstraint)axisConstraint, up, completed: ToAction(cb));

    /// <summary>
    /// The array is handed on as it is, without a copy or a check of its length here.
    /// </summary>
    public static void DoCatmullRomTween(
        this Transform transform,
        Vector3[] path,
        float duration,
        int ease,
        CommonCallBack? cb
    ) => transform.TweenPath(path, duration, PathKind.CatmullRom, (Ease)ease, completed: ToAction(cb));

    /// <summary>
    /// The explicit null selects the overload with six parameters. Without it, this method would
    /// call itself endlessly.
    /// </summary>
    public static void DoLinearTween(this Transform transform, Vector3[] path, float duration, int ease, CommonCallBack? cb) =>
        transform.DoLinearTween(path, duration, ease, cb, null);

    /// <summary>
    /// The null check is needed because taking Invoke from a null delegate throws. With null, the
    /// engine gets no handler for reached points.
    /// </summary>
    public static void DoLinearTween(
        this Transform transform,
        Vector3[] path,
        float duration,
        int ease,
        CommonCallBack? cb,
        PointChangeCallBack? point_change_cb
    ) =>
        transform.TweenPath(
            path,
            duration,
            PathKind.Linear,
            (Ease)ease,
            completed: ToAction(cb),
            reached: point_change_cb is null ? null : point_change_cb.Invoke
        );

    public static void DoTransKill(this Transform transform) => transform.KillTweens();

    /// <summary>
    /// Despite the RectTransform, these are world coordinates as in DoMoveTween. For an anchored
    /// position, use DoAnchorMoveTween.
    /// </summary>
    public static void DoRectMoveTween(
        this RectTransform transform,
        float x,
        float y,
        float z,
        float duration,
        int ease,
        CommonCallBack? cb
    ) => transform.DoMoveTween(x, y, z, duration, ease, cb);

    public static void DoRectCatmullRomTween(
        this RectTransform transform,
        Vector3[] path,
        float duration,
        int ease,
        CommonCallBack? cb
    ) => transform.DoCatmullRomTween(path, duration, ease, cb);

    public static void DoRectLinearTween(
        this RectTransform transform,
        Vector3[] path,
        float duration,
        int ease,
        CommonCallBack? cb
    ) => transform.DoLinearTween(path, duration, ease, cb);

    /// <summary>
    /// The tween reads its start in ReadStart, not when it is constructed here. It runs in scaled
    /// time and reports no completion.
    /// </summary>
    public static void DoAnchorMoveTween(this RectTransform transform, float x, float y, float duration, int ease) =>
        new AnchoredPositionTween(transform, new(x, y), new(duration, (Ease)ease, Unscaled: false, Completed: null)).Begin();

    /// <summary>
    /// Anchored moves, world moves and path tweens of the element all belong to this same object,
    /// so all of them stop.
    /// </summary>
    public static void DoRectKill(this RectTransform transform) => transform.KillTweens();

    /// <param name="snapping">Whether the position is rounded, so that it is either 0 or 1.</param>
    public static void DoScrollRectHorizontalNormalizedPos(
        this ScrollView view,
        float to,
        float duration,
        bool snapping,
        int ease,
        CommonCallBack? cb
    ) =>
        view.TweenValue(
            () => view.horizontalNormalizedPosition,
            value => view.horizontalNormalizedPosition = snapping ? MathF.Round(value) : value,
            to,
            duration,
            (Ease)ease,
            completed: ToAction(cb)
        );

    /// <inheritdoc cref="DoScrollRectHorizontalNormalizedPos"/>
    public static void DoScrollRectVerticalNormalizedPos(
        this ScrollView view,
        float to,
        float duration,
        bool snapping,
        int ease,
        CommonCallBack? cb
    ) =>
        view.TweenValue(
            () => view.verticalNormalizedPosition,
            value => view.verticalNormalizedPosition = snapping ? MathF.Round(value) : value,
            to,
            duration,
            (Ease)ease,
            completed: ToAction(cb)
        );

    /// <summary>
    /// Horizontal and vertical tweens both belong to the view, so one axis cannot be stopped alone
    /// with this.
    /// </summary>
    public static void KillScrollRectTween(this ScrollView view) => view.KillTweens();

    /// <summary>
    /// Clears the label and then types a text into it letter by letter. Tags take no time. Other tweens of the label are
    /// stopped.
    /// </summary>
    public static void DoGraduallyText(this MultiLanguageText label, string msg, float duration, int ease, Action? action)
    {
        // Without this, an earlier typing tween would go on writing its own text over the new one.
        label.KillTweens();
        label.text = "";
        // The constructor splits the message into characters and tags, using the label's rich text
        // setting at this moment. The progress is then turned into a count that is rounded down:
        // with 10 characters and a progress of 0.35, 3 are visible. At exactly 1 the whole message
        // is assigned.
        new TypingTween(label, msg, new(duration, (Ease)ease, Unscaled: false, action)).Begin();
    }

    /// <summary>
    /// C# does not convert between delegate types, even with equal signatures, so the callback is
    /// wrapped through its Invoke method. Null stays null, because wrapping it would throw.
    /// </summary>
    static Action? ToAction(CommonCallBack? cb) => cb is null ? null : cb.Invoke;
}
