namespace Modules.Units;

/// <summary>The units that were in a place when it was last looked at, to tell who has come and gone since.</summary>
sealed class Membership
{
    /// <summary>Ascending.</summary>
    readonly List<long> ids = [];

    /// <param name="now">Who is there now; gets sorted.</param>
    /// <param name="came">Receives those who were not there before.</param>
    /// <param name="gone">Receives those who are not there any more.</param>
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
