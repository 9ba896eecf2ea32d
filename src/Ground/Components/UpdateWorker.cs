using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Works out on a thread of its own which pieces of the ground a camera sees, one pass each time it is woken. While it works, volume and
/// system are its own; when it is done, <see cref="VirtualTextureSystem.m_Updated"/> says so.
/// </summary>
sealed class UpdateWorker
{
    readonly VirtualTextureSystem system;
    readonly RVTVolumeBase volume;
    readonly SemaphoreSlim m_UpdateSem = new(0);
    readonly Thread m_UpdateTHread;
    readonly HashSet<string> told = [];
    View view;
    View latest;
    bool hasFound;
    bool hadTiles;

    public UpdateWorker(VirtualTextureSystem system, RVTVolumeBase volume)
    {
        (this.system, this.volume) = (system, volume);
        m_UpdateTHread = new(UpdateThread) { Name = "Ground", IsBackground = true };
        m_UpdateTHread.Start();
    }

    /// <summary>
    /// Has it work for a camera, unless what it did for the last one is not finished or not painted yet. Where everything stands still
    /// there is nothing to do.
    /// </summary>
    public void Wake(in View view)
    {
        latest = view;
        system.IsBehind = volume.HasNews || view != this.view with { Frame = view.Frame };
        if (!system.m_Updated || system.PendingData())
            return;
        if (system.IsWithoutTiles)
            system.DropTilesToPaint();
        bool hasChanged = volume.TakeChanges() || system.IsRefreshing || hadTiles == system.IsWithoutTiles;
        if (!hasChanged && !hasFound && !system.IsBehind)
            return;
        (this.view, hadTiles) = (view, !system.IsWithoutTiles);
        hasFound = system.IsBehind = false;
        system.m_Updated = false;
        m_UpdateSem.Release();
    }

    /// <summary>
    /// After the cameras: has it look for more when what it found last has been painted. The next tiles are ready for the next frame then.
    /// </summary>
    public void GoOn()
    {
        if (system.m_Updated && (hasFound || system.IsBehind))
            Wake(latest with { Frame = latest.Frame + 1 });
    }

    /// <summary>Ends the thread. What it has in hand is finished first.</summary>
    public void End()
    {
        system.m_ExitThread = true;
        m_UpdateSem.Release();
        m_UpdateTHread.Join();
        m_UpdateSem.Dispose();
        system.m_Updated = true;
    }

    void UpdateThread()
    {
        while (true)
        {
            m_UpdateSem.Wait();
            if (system.m_ExitThread)
                return;
            try
            {
                Update();
            }
            catch (Exception e)
            {
                hasFound = true;
                // A fault that comes again in every frame would fill the log.
                if (told.Add(e.Message))
                    Debug.LogException(e);
            }
            finally
            {
                system.m_Updated = true;
            }
        }
    }

    void Update()
    {
        volume.Update(view.Position, view.CameraToWorld, view.Projection);
        if (volume.m_ColorSpaceID >= 0 && !system.IsWithoutTiles)
            system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        if (volume.m_HeightSpaceID >= 0)
            system.SetRequestData(volume.m_HeightSpaceID, volume.m_HeightRequests);
        system.Update(view.Frame);
        hasFound = system.PendingData();
    }

    /// <summary>A camera in one frame.</summary>
    /// <param name="Position">Where fine detail is needed.</param>
    public readonly record struct View(int Frame, Vector3 Position, Matrix4x4 CameraToWorld, Matrix4x4 Projection);
}
