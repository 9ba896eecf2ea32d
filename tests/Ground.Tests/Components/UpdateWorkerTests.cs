using Engine;
using EngineTests;
using NimbraRenderer.RVT;

namespace GroundTests;

public sealed class UpdateWorkerTests : EngineTest
{
    readonly VirtualTextureSystem system = new();

    [Fact]
    public void GoesOnAfterFaultsAndTellsOfEachOnce()
    {
        int passes = 0;
        UpdateWorker worker = new(system, new TestVolume(() => throw new IOException(++passes < 3 ? "no file" : "no disk")));
        for (int i = 0; i < 4; i++)
        {
            worker.Wake(At(i));
            FramesUntil(() => system.m_Updated);
        }
        worker.End();
        Assert.Equal(4, passes);
        Assert.Contains("no file", TakeProblem());
        Assert.Contains("no disk", TakeProblem());
    }

    [Fact]
    public void FinishesWhatItHasInHandBeforeItEnds()
    {
        using ManualResetEventSlim begun = new();
        bool isFinished = false;
        UpdateWorker worker = new(
            system,
            new TestVolume(() =>
            {
                begun.Set();
                SpinWait.SpinUntil(() => system.m_ExitThread);
                isFinished = true;
            })
        );
        worker.Wake(At(1));
        begun.Wait();
        worker.End();
        Assert.True(isFinished);
    }

    /// <summary>The camera moves while the results of the previous update are painted.</summary>
    [Fact]
    public void GoesOnWithWhatTheCameraSeesNow()
    {
        int passes = 0;
        system.CreateVirtualTexture(new() { pageTableSize = 1, tilesPerSide = 1 }, null, null);
        system.GetSpace(0).Publish();
        TestVolume volume = new(() => passes++) { m_ColorSpaceID = 0 };
        volume.m_ColorRequests[0] = new();
        UpdateWorker worker = new(system, volume);
        worker.Wake(At(1));
        FramesUntil(() => system.m_Updated);
        Assert.True(system.PendingData());
        worker.Wake(At(2));
        Assert.True(system.IsBehind);
        system.GetSpace(0).Publish();
        worker.GoOn();
        Assert.False(system.IsBehind);
        FramesUntil(() => system.m_Updated);
        worker.End();
        Assert.Equal((2, At(2).Position), (passes, volume.LastPlace));
    }

    static UpdateWorker.View At(int place) => new(place, Vector3.one * (place + 1), Matrix4x4.identity, Matrix4x4.identity);

    sealed class TestVolume(Action update) : RVTVolumeBase
    {
        public Vector3 LastPlace { get; private set; }

        public override void InitVirtualTextures(VirtualTextureSystem sys, RuntimeVirtualTextureType rvtType) { }

        public override void Update(Vector3 pos, in Matrix4x4 worldMat, in Matrix4x4 projMat)
        {
            LastPlace = pos;
            update();
        }
    }
}
