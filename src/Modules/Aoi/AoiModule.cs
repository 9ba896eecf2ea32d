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
    [Py(Doc = "Adds a unit; False when its id is taken.")]
    public static bool AddUnit(AOI aoi, UnitConfig unitConfig) => aoi.Add(unitConfig);

    [Py(Doc = "Removes a unit.")]
    public static void DeleteUnit(AOI aoi, long id) => aoi.Delete(id);

    [Py(Doc = "Moves a unit; False when there is none that can move, or the position is outside the map.")]
    public static bool UpdateUnitPosition(AOI aoi, long id, Vector3 position) => aoi.Move(id, position);

    [Py(Doc = "Who sees a unit and whom it sees, and how the latter has changed since this was last asked.")]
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

    [Py(Doc = "The ids of the units for which anything has changed since this was last asked.")]
    public static PyValue GetAOIUpdateList(AOI aoi)
    {
        var list = PyValue.List();
        AddIds(list, aoi.TakeChangedIds());
        return list;
    }
}
