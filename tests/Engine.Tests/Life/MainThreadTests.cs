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

    [Fact]
    public void WhatOtherThreadsLogIsHeardOnTheMainThread()
    {
        var heard = new List<(int Thread, string Text)>();
        void Hear(LogRecord record) => heard.Add((Environment.CurrentManagedThreadId, record.message));
        Debug.Logged += Hear;
        var other = new Thread(() => Debug.Log("from afar"));
        other.Start();
        other.Join();
        Debug.Log("from here");
        Frame.Run(0.0);
        Debug.Logged -= Hear;
        int me = Environment.CurrentManagedThreadId;
        Assert.Equal([(me, "from here"), (me, "from afar")], heard);
    }
}
