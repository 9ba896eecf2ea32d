using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.UI;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// What elements that follow something in the scene have in common. Their turn comes after that of the figures that follow others, as
/// riders do.
/// </summary>
static class Plates
{
    internal static Camera? FindUICamera() => SceneObject.FindWithTag("UICamera")?.GetComponent<Camera>();

    /// <summary>
    /// The nearest object of that name on the figure that has plates. Models can be exchanged, and those that are off keep their places.
    /// Somebody who rides on the figure has plates of his own.
    /// </summary>
    internal static Transform? Find<T>(T owner, string name, bool mayBeOff = false)
        where T : Component =>
        owner.sceneObject.FindBone(
            name,
            at => (mayBeOff || at.sceneObject.activeInHierarchy) && (at == owner.transform || at.GetComponent<T>() is null)
        );

    /// <summary>Whether what was found is still there.</summary>
    internal static bool IsOn<T>(T owner, [NotNullWhen(true)] Transform? part)
        where T : Component =>
        part.Exists() && part.sceneObject.activeInHierarchy && part.sceneObject.GetComponentInParent<T>() == owner;

    internal static Canvas? CanvasAbove(Transform element) => element.parent?.sceneObject.GetComponentInParent<Canvas>();

    /// <summary>The camera that shows what stands on a canvas; without a canvas that of the UI.</summary>
    internal static Camera? CameraOf(Canvas? canvas, Camera? uiCamera) => canvas is null ? uiCamera : canvas.worldCamera;
}
