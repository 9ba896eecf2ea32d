/*
 * Flattens unit and track state into dictionaries for scripts, which find values by the key
 * strings, so renaming a key breaks them.
 */
using Engine;
using Interpreter.Binding;

namespace Modules.Walking;

/// <summary>What scripts are told of units, in the same words by every mesh.</summary>
static class Answers
{
    /// <summary>
    /// The direction is passed on as given, without normalizing, so its length reaches the script
    /// too.
    /// </summary>
    public static PyValue Unit(long id, int state, Vector3 position, Vector3 direction) =>
        PyValue.Dict(
            ("id", id),
            ("state", state),
            ("x", position.x),
            ("y", position.y),
            ("z", position.z),
            ("dir_x", direction.x),
            ("dir_y", direction.y),
            ("dir_z", direction.z)
        );

    /// <summary>
    /// The position comes from the caller, not from the track, so both must describe the same
    /// moment.
    /// </summary>
    public static PyValue Track(TrackMove track, Vector3 position) =>
        PyValue.Dict(
            ("cur_track_index", track.CurrentIndex),
            ("track_name", track.Name),
            ("track_stop_type", track.StopType),
            ("is_track_reverse", track.IsReverse),
            ("is_track_finish", track.IsFinished),
            ("x", position.x),
            ("y", position.y),
            ("z", position.z)
        );
}
