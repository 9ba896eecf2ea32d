using Engine;
using Interpreter.Binding;
using Modules.Units;

namespace Modules.Walking;

/// <summary>Describes units to scripts, in the same format for the navigation mesh and the pixel mesh.</summary>
static class UnitDescriber
{
    /// <summary>Returns a description of the state and position of each unit.</summary>
    public static PyValue DescribeUnits<T>(ICollection<T> units, Func<T, UnitInfo> getInfo) =>
        Snapshot.DescribeAll(
            units,
            getInfo,
            static unit =>
                PyValue.Dict(
                    ("id", unit.Id),
                    ("state", unit.State),
                    ("x", unit.Position.x),
                    ("y", unit.Position.y),
                    ("z", unit.Position.z),
                    ("dir_x", unit.Direction.x),
                    ("dir_y", unit.Direction.y),
                    ("dir_z", unit.Direction.z)
                )
        );

    public static PyValue DescribeTrack(TrackMove track, Vector3 position) =>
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

/// <summary>The state and the position of a unit.</summary>
readonly record struct UnitInfo(long Id, int State, Vector3 Position, Vector3 Direction);
