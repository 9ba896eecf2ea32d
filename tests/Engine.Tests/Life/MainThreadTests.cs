/*
 * Checks how work and log messages from other threads reach the main thread. Posted actions,
 * awaited continuations and foreign log records all wait until a frame runs, so each test first
 * lets the other thread act and then runs frames itself.
 */
using Engine;

namespace EngineTests.Life;

public class MainThreadTests : EngineTest
{
    [Fact]
    public void PostedActionsRunInOrderInNextFrame()
    {
        var executed = new List<int>();
        var worker = new Thread(() =>
        {
            for (int i = 0; i < 3; i++)
            {
                // The actions run after the loop has ended and would all see the final value of i,
                // so each one captures its own copy.
                int number = i;
                MainThread.Post(() => executed.Add(number));
            }
            // The outer action runs in the first frame and only then posts the inner one, which
            // must wait for the second frame. That is why 9 arrives one frame late.
            MainThread.Post(() => MainThread.Post(() => executed.Add(9)));
            Assert.Throws<InvalidOperationException>(() => new SceneObject());
        });
        worker.Start();
        worker.Join();
        Assert.Empty(executed);
        Frame.Run(0.0);
        Assert.Equal([0, 1, 2], executed);
        Frame.Run(0.0);
        Assert.Equal([0, 1, 2, 9], executed);
    }

    [Fact]
    public void AwaitResumesOnMainThread()
    {
        bool? onMainThread = null;
        _ = Work();
        RunFramesUntil(() => onMainThread is not null);
        Assert.True(onMainThread);

        async Task Work()
        {
            await Task.Run(() => Thread.Sleep(5));
            onMainThread = MainThread.IsCurrent;
        }
    }

    [Fact]
    public void MessagesOfOtherThreadsAreReportedOnMainThread()
    {
        var messages = new List<(int Thread, string Text)>();
        void OnLogged(LogRecord record) => messages.Add((Environment.CurrentManagedThreadId, record.message));
        Debug.Logged += OnLogged;
        var other = new Thread(() => Debug.Log("from afar"));
        other.Start();
        other.Join();
        Debug.Log("from here");
        Frame.Run(0.0);
        Debug.Logged -= OnLogged;
        int threadId = Environment.CurrentManagedThreadId;
        // The main thread's own message is reported at once, so it comes first although it was
        // logged last.
        Assert.Equal([(threadId, "from here"), (threadId, "from afar")], messages);
    }
}
