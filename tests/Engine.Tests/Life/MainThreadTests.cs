using Engine;

namespace EngineTests.Life;

public class MainThreadTests : EngineTest
{
    [Fact]
    public void PostedWorkRunsInOrderOnceAFrame()
    {
        var done = new List<int>();
        var worker = new Thread(() =>
        {
            for (int i = 0; i < 3; i++)
            {
                int number = i;
                MainThread.Post(() => done.Add(number));
            }
            MainThread.Post(() => MainThread.Post(() => done.Add(9)));
            Assert.Throws<InvalidOperationException>(() => new SceneObject());
        });
        worker.Start();
        worker.Join();
        Assert.Empty(done);
        Frame.Run(0.0);
        Assert.Equal([0, 1, 2], done);
        Frame.Run(0.0);
        Assert.Equal([0, 1, 2, 9], done);
    }

    [Fact]
    public void AnAwaitResumesOnTheMainThread()
    {
        bool? onMainThread = null;
        _ = Work();
        FramesUntil(() => onMainThread is not null);
        Assert.True(onMainThread);

        async Task Work()
        {
            await Task.Run(() => Thread.Sleep(5));
            onMainThread = MainThread.IsCurrent;
        }
    }
}
