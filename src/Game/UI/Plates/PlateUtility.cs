using System.Diagnostics.CodeAnalysis;
using Engine;
using Engine.UI;
using VoskPallad;

namespace VoskEngine;

/// <summary>
/// Helper methods for UI elements that follow objects in the scene. These elements are updated after characters that follow
/// others, such as riders.
/// </summary>
static class PlateUtility
{
    internal static Camera? FindUICamera() => SceneObject.FindWithTag("UICamera")?.GetComponent<Camera>();

    /// <summary>
    /// Returns the nearest object with a name on a character. By default, inactive objects are skipped: models can be exchanged,
    /// and the inactive ones do not move. Characters with their own plates, such as riders, are skipped as well.
    /// </summary>
    internal static Transform? FindObject<T>(T owner, string name, bool includeInactive = false)
        where T : Component =>
        owner.sceneObject.FindBone(
            name,
            child =>
                (includeInactive || child.sceneObject.activeInHierarchy)
                && (child == owner.transform || child.GetComponent<T>() is null)
        );

    /// <summary>Returns whether an object that was found earlier is still active and still belongs to the character.</summary>
    internal static bool IsActivePart<T>(T owner, [NotNullWhen(true)] Transform? part)
        where T : Component =>
        part.Exists() && part.sceneObject.activeInHierarchy && part.sceneObject.GetComponentInParent<T>() == owner;

    internal static Canvas? GetParentCanvas(Transform element) => element.parent?.sceneObject.GetComponentInParent<Canvas>();

    /// <summary>Returns the camera that displays a canvas, or the camera of the UI if there is no canvas.</summary>
    internal static Camera? GetCanvasCamera(Canvas? canvas, Camera? uiCamera) => canvas is null ? uiCamera : canvas.worldCamera;
}
