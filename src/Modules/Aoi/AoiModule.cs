using Engine;
using Interpreter.Binding;

namespace Modules.Aoi;

/// <summary>
/// The module "vosk_aoi", which determines which units see each other on a flat map. Scripts move the units and then query the
/// changes.
/// </summary>
[PyModule("vosk_aoi")]
public static partial class AoiModule
{
    [Py(Doc = "Adds a unit. Returns False if its ID is already in use.")]
    public static bool AddUnit(AOI aoi, UnitConfig unitConfig) => aoi.Add(unitConfig);

    [Py(Doc = "Removes a unit.")]
    public static void DeleteUnit(AOI aoi, long id) => aoi.Delete(id);

    [Py(Doc = "Moves a unit. Returns False if it cannot be moved or the position is outside the map.")]
    public static bool UpdateUnitPosition(AOI aoi, long id, Vector3 position) => aoi.Move(id, position);

    [Py(
        Doc = "Returns the IDs of the units that see a unit and of those that it sees, with the changes of the latter since the last call."
    )]
    public static PyValue GetUnitAOIInfo(AOI aoi, long id)
    {
        // Create the lists first: this can run scripts, which may call the function for another unit. Adding numbers runs no
        // scripts.
        PyValue interestMe = PyValue.List(),
            meInterest = PyValue.List(),
            added = PyValue.List(),
            deleted = PyValue.List();
        var info = PyValue.Dict(
            ("interest_me", interestMe),
            ("me_interest", meInterest),
            ("me_interest_add", added),
            ("me_interest_delete", deleted)
        );
        if (aoi.GetVisibility(id) is not { } visibility)
        {
            info.Detach().Dispose();
            return PyValue.None;
        }
        AddIds(interestMe, visibility.InterestMe);
        AddIds(meInterest, visibility.MeInterest);
        AddIds(added, visibility.Added);
        AddIds(deleted, visibility.Deleted);
        return info;
    }

    static void AddIds(PyValue list, List<long> ids)
    {
        foreach (long id in ids)
            list.Add(id);
    }

    [Py(Doc = "Returns the IDs of the units whose visibility has changed since the last call.")]
    public static PyValue GetAOIUpdateList(AOI aoi)
    {
        var list = PyValue.List();
        AddIds(list, aoi.TakeChangedIds());
        return list;
    }
}
