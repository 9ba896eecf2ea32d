namespace Modules.Units;

/// <summary>
/// The units that were in an area at the last update. They are compared with the current units to find those that have entered
/// and left.
/// </summary>
sealed class Membership
{
    /// <summary>The IDs in ascending order.</summary>
    readonly List<long> ids = [];

    /// <param name="currentIds">The IDs of the units that are in the area now. The method sorts the list.</param>
    /// <param name="enteredIds">Receives the IDs of the units that have entered.</param>
    /// <param name="exitedIds">Receives the IDs of the units that have left.</param>
    public void Update(List<long> currentIds, List<long> enteredIds, List<long> exitedIds)
    {
        currentIds.Sort();
        enteredIds.Clear();
        exitedIds.Clear();
        int index = 0;
        foreach (long id in currentIds)
        {
            while (index < ids.Count && ids[index] < id)
                exitedIds.Add(ids[index++]);
            if (index < ids.Count && ids[index] == id)
                index++;
            else
                enteredIds.Add(id);
        }
        for (; index < ids.Count; index++)
            exitedIds.Add(ids[index]);
        ids.Clear();
        ids.AddRange(currentIds);
    }
}
