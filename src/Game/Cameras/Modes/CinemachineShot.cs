using System.Globalization;
using Engine;

namespace VoskEngine;

/// <summary>A camera shot for <see cref="CameraCinemachineMode"/>.</summary>
sealed class CinemachineShot
{
    /// <summary>Creates an empty shot, which shows nothing.</summary>
    public CinemachineShot() { }

    /// <summary>Creates a shot from the text of an animation event.</summary>
    /// <param name="cmd">
    /// Nine fields separated by "|": the path of the camera group; the rig camera; the camera that must be active before the
    /// shot, or nothing; whether the shot is forced (not used here); the weight of the controller; the child object to look at;
    /// the follow mode; whether all units are hidden; whether the camera height is adjusted.
    /// </param>
    public CinemachineShot(string cmd, Vector3 targetPos, SceneObject[]? cinemaTargets, SceneObject? controller)
    {
        string[] parts = cmd.Split('|');
        if (parts.Length < 9)
            throw new ArgumentException($"Invalid camera shot \"{cmd}\": it has {parts.Length} of 9 fields.");
        (IsRequested, Group, Camera, PreviousCamera, LookAt) = (true, parts[0], parts[1], parts[2], parts[5]);
        CasterWeight = float.Parse(parts[4], CultureInfo.InvariantCulture);
        FollowMode = int.Parse(parts[6], CultureInfo.InvariantCulture);
        HideAllUnit = int.Parse(parts[7], CultureInfo.InvariantCulture);
        AdjustsHeight = int.Parse(parts[8], CultureInfo.InvariantCulture) > 0;
        (lastTargetCenter, Targets, Controller) = (targetPos, cinemaTargets, controller);
    }

    Vector3 lastTargetCenter;

    public bool IsRequested { get; }
    public string Group { get; } = "";
    public string Camera { get; } = "";

    /// <summary>
    /// Gets the name of the rig camera that must be active before the shot. If it is empty, any camera is allowed.
    /// </summary>
    public string PreviousCamera { get; } = "";
    public string LookAt { get; } = "";
    public SceneObject[]? Targets { get; }
    public SceneObject? Controller { get; }

    /// <summary>
    /// Gets the weight of the controller in the position that the camera follows. The targets have the remaining weight. If the
    /// value is not between 0 and 1, the camera follows the center of the battlefield.
    /// </summary>
    public float CasterWeight { get; }
    public int FollowMode { get; }
    public int HideAllUnit { get; }
    public bool AdjustsHeight { get; set; }

    /// <summary>
    /// Returns the center of the targets. Targets that are destroyed during the shot are ignored; if none remains, the last
    /// center is returned.
    /// </summary>
    public Vector3 GetTargetCenter()
    {
        int count = 0;
        Vector3 sum = default;
        foreach (SceneObject target in Targets ?? [])
            if (target.Exists())
                (sum, count) = (sum + target.transform.position, count + 1);
        if (count > 0)
            lastTargetCenter = sum / count;
        return lastTargetCenter;
    }
}
