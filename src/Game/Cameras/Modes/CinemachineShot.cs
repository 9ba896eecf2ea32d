using System.Globalization;
using Engine;

namespace VoskEngine;

/// <summary>What <see cref="CameraCinemachineMode"/> is asked to show.</summary>
sealed class CinemachineShot
{
    /// <summary>Nothing.</summary>
    public CinemachineShot() { }

    /// <param name="cmd">
    /// Nine parts between "|": the path of the camera group, the rig camera, the one that must be seen for this to hold, a switch
    /// that others read, the weight of the controller, the child to look at, the follow mode, whether all units are hidden, and
    /// whether the height is to be adjusted.
    /// </param>
    public CinemachineShot(string cmd, Vector3 targetPos, SceneObject[]? cinemaTargets, SceneObject? controller)
    {
        string[] parts = cmd.Split('|');
        if (parts.Length < 9)
            throw new ArgumentException($"\"{cmd}\" has {parts.Length} of the 9 parts of a shot");
        (IsAsked, Group, Camera, Former, LookAt) = (true, parts[0], parts[1], parts[2], parts[5]);
        CasterWeight = float.Parse(parts[4], CultureInfo.InvariantCulture);
        FollowMode = int.Parse(parts[6], CultureInfo.InvariantCulture);
        HideAllUnit = int.Parse(parts[7], CultureInfo.InvariantCulture);
        AdjustsHeight = int.Parse(parts[8], CultureInfo.InvariantCulture) > 0;
        (place, Targets, Controller) = (targetPos, cinemaTargets, controller);
    }

    Vector3 place;

    public bool IsAsked { get; }
    public string Group { get; } = "";
    public string Camera { get; } = "";

    /// <summary>The rig camera that it goes on from; any, when empty.</summary>
    public string Former { get; } = "";
    public string LookAt { get; } = "";
    public SceneObject[]? Targets { get; }
    public SceneObject? Controller { get; }

    /// <summary>How much the controller counts in what is followed, next to the targets.</summary>
    public float CasterWeight { get; }
    public int FollowMode { get; }
    public int HideAllUnit { get; }
    public bool AdjustsHeight { get; set; }

    /// <summary>The middle of the targets. They may end during the shot, which then goes on with the others.</summary>
    public Vector3 FindTarget()
    {
        int count = 0;
        Vector3 sum = default;
        foreach (SceneObject target in Targets ?? [])
            if (target.Exists())
                (sum, count) = (sum + target.transform.position, count + 1);
        if (count > 0)
            place = sum / count;
        return place;
    }
}
