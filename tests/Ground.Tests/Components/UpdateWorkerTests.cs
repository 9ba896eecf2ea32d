/*
 * Runs an UpdateWorker against a VirtualTextureSystem and a stub volume whose Update calls a
 * delegate supplied by the test. A test requests a pass with StartPass, then runs frames until
 * m_Updated is set or waits for a signal from the delegate. It calls Stop before it checks what
 * the delegate recorded, so these results are final.
 */
using Engine;
using EngineTests;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class UpdateWorkerTests : EngineTest
{
    readonly VirtualTextureSystem system = new();

    [Fact]
    public void WorkerContinuesAfterErrorsAndLogsThemOnce()
    {
        int updates = 0;
        // Updates 1 and 2 throw "no file", updates 3 and 4 throw "no disk". Four failures with two
        // distinct messages must therefore leave one problem of each kind.
        UpdateWorker worker = new(system, new TestVolume(() => throw new IOException(++updates < 3 ? "no file" : "no disk")));
        for (int i = 0; i < 4; i++)
        {
            worker.StartPass(ViewAt(i));
            RunFramesUntil(() => system.m_Updated);
        }
        worker.Stop();
        Assert.Equal(4, updates);
        Assert.Contains("no file", TakeProblem());
        Assert.Contains("no disk", TakeProblem());
    }

    [Fact]
    public void WorkerFinishesCurrentUpdateBeforeEnd()
    {
        using ManualResetEventSlim started = new();
        bool isFinished = false;
        UpdateWorker worker = new(
            system,
            new TestVolume(() =>
            {
                started.Set();
                // Keeps the update running until the worker is told to exit, so isFinished can
                // only be true below if Stop waits for the update.
                SpinWait.SpinUntil(() => system.m_ExitThread);
                isFinished = true;
            })
        );
        worker.StartPass(ViewAt(1));
        // Without this wait, Stop could come before the update has begun.
        started.Wait();
        worker.Stop();
        Assert.True(isFinished);
    }

    /// <summary>The camera moves while the results of the previous update are painted.</summary>
    [Fact]
    public void WorkerUsesLatestCameraPosition()
    {
        int updates = 0;
        system.CreateVirtualTexture(new() { pageTableSize = 1, tilesPerSide = 1 }, null, null);
        system.GetSpace(0).UploadPageTable();
        TestVolume volume = new(() => updates++) { m_ColorSpaceID = 0 };
        volume.m_ColorRequests[0] = new();
        UpdateWorker worker = new(system, volume);
        worker.StartPass(ViewAt(1));
        RunFramesUntil(() => system.m_Updated);
        Assert.True(system.PendingData());
        // The first results are still pending, so this request leaves the system outdated until
        // StartNextPass picks up the new view.
        worker.StartPass(ViewAt(2));
        Assert.True(system.IsOutdated);
        system.GetSpace(0).UploadPageTable();
        worker.StartNextPass();
        Assert.False(system.IsOutdated);
        RunFramesUntil(() => system.m_Updated);
        worker.Stop();
        Assert.Equal((2, ViewAt(2).Position), (updates, volume.LastPosition));
    }

    static UpdateWorker.View ViewAt(int number) =>
        new(number, Vector3.one * (number + 1), Matrix4x4.identity, Matrix4x4.identity);

    sealed class TestVolume(Action update) : RVTVolumeBase
    {
        public Vector3 LastPosition { get; private set; }

        public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType) { }

        public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
        {
            // Stored before the delegate runs, so the position is kept even if the delegate
            // throws.
            LastPosition = pos;
            update();
        }
    }
}
