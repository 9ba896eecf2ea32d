using Engine;

namespace NimbraRenderer.RVT;

/// <summary>
/// Determines on a separate thread which parts of the terrain a camera sees. Each call of <see cref="StartPass"/> starts one
/// pass. During a pass, only the worker may use the volume and the system. <see cref="VirtualTextureSystem.m_Updated"/> becomes
/// true at the end of the pass.
/// </summary>
sealed class UpdateWorker
{
    readonly VirtualTextureSystem system;
    readonly RVTVolumeBase volume;
    readonly SemaphoreSlim passRequests = new(0);
    readonly Thread thread;
    readonly HashSet<string> loggedMessages = [];
    View currentView;
    View latestView;
    bool hasFoundPages;
    bool paintedTiles;

    public UpdateWorker(VirtualTextureSystem system, RVTVolumeBase volume)
    {
        (this.system, this.volume) = (system, volume);
        thread = new(UpdateThread) { Name = "Ground", IsBackground = true };
        thread.Start();
    }

    /// <summary>
    /// Starts a pass for a camera. Does nothing if the previous pass is not finished, if its tiles are not painted yet, or if
    /// nothing has changed.
    /// </summary>
    public void StartPass(in View view)
    {
        latestView = view;
        system.IsOutdated = volume.HasPendingChanges || view != this.currentView with { Frame = view.Frame };
        if (!system.m_Updated || system.PendingData())
            return;
        if (system.IsWithoutTiles)
            system.DropTilesToPaint();
        bool hasChanged = volume.ApplyChanges() || system.IsRefreshing || paintedTiles == system.IsWithoutTiles;
        if (!hasChanged && !hasFoundPages && !system.IsOutdated)
            return;
        (this.currentView, paintedTiles) = (view, !system.IsWithoutTiles);
        hasFoundPages = system.IsOutdated = false;
        system.m_Updated = false;
        passRequests.Release();
    }

    /// <summary>
    /// Starts another pass after the cameras have rendered, if the previous pass found new pages or its results are outdated.
    /// The next tiles are then ready for the next frame.
    /// </summary>
    public void StartNextPass()
    {
        if (system.m_Updated && (hasFoundPages || system.IsOutdated))
            StartPass(latestView with { Frame = latestView.Frame + 1 });
    }

    /// <summary>Stops the thread after it has finished its current pass.</summary>
    public void Stop()
    {
        system.m_ExitThread = true;
        passRequests.Release();
        thread.Join();
        passRequests.Dispose();
        system.m_Updated = true;
    }

    void UpdateThread()
    {
        while (true)
        {
            passRequests.Wait();
            if (system.m_ExitThread)
                return;
            try
            {
                Update();
            }
            catch (Exception e)
            {
                hasFoundPages = true;
                // Log each message only once, because the error may occur in every frame.
                if (loggedMessages.Add(e.Message))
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
        volume.Update(currentView.Position, currentView.CameraToWorld, currentView.Projection);
        if (volume.m_ColorSpaceID >= 0 && !system.IsWithoutTiles)
            system.SetRequestData(volume.m_ColorSpaceID, volume.m_ColorRequests);
        if (volume.m_HeightSpaceID >= 0)
            system.SetRequestData(volume.m_HeightSpaceID, volume.m_HeightRequests);
        system.Update(currentView.Frame);
        hasFoundPages = system.PendingData();
    }

    /// <summary>The view of a camera in one frame.</summary>
    /// <param name="Position">The position that needs the highest detail.</param>
    public readonly record struct View(int Frame, Vector3 Position, Matrix4x4 CameraToWorld, Matrix4x4 Projection);
}
