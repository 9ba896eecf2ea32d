namespace Modules.Units;

/// <summary>
/// The units that were in an area at the last update. They are compared with the current units to find those that have entered
/// and left.
/// </summary>
sealed class Membership
{
    /// <summary>The IDs in ascending order.</summary>
    readonly List<long> ids = [];

    /// <param name="now">The IDs of the units that are in the area now. The method sorts the list.</param>
    /// <param name="came">Receives the IDs of the units that have entered.</param>
    /// <param name="gone">Receives the IDs of the units that have left.</param>
    public void Update(List<long> now, List<long> came, List<long> gone)
    {
        now.Sort();
        came.Clear();
        gone.Clear();
        int before = 0;
        foreach (long id in now)
        {
            while (before < ids.Count && ids[before] < id)
                gone.Add(ids[before++]);
            if (before < ids.Count && ids[before] == id)
                before++;
            else
                came.Add(id);
        }
        for (; before < ids.Count; before++)
            gone.Add(ids[before]);
        ids.Clear();
        ids.AddRange(now);
    }
}
