using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Determines on a separate thread which parts of the terrain a camera sees. Each call of <see cref="Wake"/> starts one pass.
/// During a pass, volume and system belong to the worker; <see cref="VirtualTextureSystem.m_Updated"/> becomes true when it is
/// finished.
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
    /// Starts a pass for a camera. Does nothing if the previous pass is not finished, if its tiles are not painted yet, or if
    /// nothing has changed.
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
    /// Starts another pass after the cameras have rendered, if the previous one has found new pages. The next tiles are then
    /// ready for the next frame.
    /// </summary>
    public void GoOn()
    {
        if (system.m_Updated && (hasFound || system.IsBehind))
            Wake(latest with { Frame = latest.Frame + 1 });
    }

    /// <summary>Stops the thread after it has finished its current pass.</summary>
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
                // Log each message only once, because the error may occur in every frame.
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

    /// <summary>The view of a camera in one frame.</summary>
    /// <param name="Position">The position that needs the highest detail.</param>
    public readonly record struct View(int Frame, Vector3 Position, Matrix4x4 CameraToWorld, Matrix4x4 Projection);
}
