/*
 * Follows routines through their wait conditions and through the ways they can end. Each routine
 * writes step names to a shared list, and TakeSteps returns and empties it, so an assertion sees
 * only what happened since the previous one. StartRoutine runs the body up to its first yield at
 * once, and Frame.Run then resumes it whenever its wait condition is met. The finally blocks show
 * whether an ended routine was cleaned up.
 */
using System.Collections;
using Engine;
using EngineTests.Objects;

namespace EngineTests.Life;

public class RoutineTests : EngineTest
{
    readonly List<string> steps = [];
    readonly CallbackRecorder host;

    public RoutineTests() => host = new SceneObject("host").AddComponent<CallbackRecorder>();

    /// <summary>
    /// Passes through each kind of wait once. The name added after a yield shows in which frame
    /// that wait ended.
    /// </summary>
    IEnumerator Body()
    {
        try
        {
            steps.Add("first");
            yield return null;
            steps.Add("frame");
            yield return Wait.EndOfFrame;
            steps.Add("end");
            yield return Wait.FixedStep;
            steps.Add("fixed");
            yield return Wait.Seconds(0.5);
            steps.Add("seconds");
            yield return Inner();
            steps.Add("after inner");
        }
        finally
        {
            steps.Add("finally");
        }
    }

    IEnumerator Inner()
    {
        steps.Add("inner");
        yield return null;
    }

    string TakeSteps()
    {
        string result = string.Join(" ", steps);
        steps.Clear();
        return result;
    }

    [Fact]
    public void RoutineContinuesAfterEachWaitCondition()
    {
        Time.timeScale = 1f;
        // Uses up fixed steps left over from earlier frames, otherwise the frames of zero length
        // below could already resume the wait for a fixed step.
        while (Time.TryAdvanceFixedStep()) { }
        Routine routine = host.StartRoutine(Body());
        Assert.Equal("first", TakeSteps());
        Frame.Run(0.0);
        // One frame covers two waits: the routine resumes after the null, then waits for the end
        // of that same frame.
        Assert.Equal("frame end", TakeSteps());
        Frame.Run(0.0);
        Assert.Equal("", TakeSteps());
        Frame.Run(0.03);
        Assert.Equal("fixed", TakeSteps());
        // The wait of 0.5 s needs two frames: 0.3 s is too short, and 0.6 s is enough. A single
        // long frame would not do, because game time advances by at most a third of a second per
        // frame.
        Frame.Run(0.3);
        Assert.Equal("", TakeSteps());
        Frame.Run(0.3);
        // The nested routine starts in the same frame in which the outer one reaches it.
        Assert.Equal("seconds inner", TakeSteps());
        Frame.Run(0.0);
        Assert.Equal("after inner finally", TakeSteps());
        Assert.True(routine.isDone);
    }

    [Fact]
    public void RoutineEndsWhenFirstStepDeactivatesObject()
    {
        // The object is switched off while StartRoutine is still running the first step, before
        // the routine has yielded anything.
        host.StartRoutine(DeactivateObject());
        Frame.Run(0.0);
        Assert.Equal("off", TakeSteps());

        IEnumerator DeactivateObject()
        {
            steps.Add("off");
            host.sceneObject.SetActive(false);
            yield return null;
            steps.Add("continued");
        }
    }

    [Fact]
    public void RoutineEndsWhenStoppedDeactivatedOrDestroyed()
    {
        Routine stopped = host.StartRoutine(Body());
        stopped.Stop();
        Assert.Equal("first finally", TakeSteps());

        host.StartRoutine(Body());
        // Disabling the component does not end its routines. Only deactivating the object does,
        // and the finally block then runs at once, without waiting for a frame.
        host.enabled = false;
        Frame.Run(0.0);
        Assert.Equal("first frame end", TakeSteps());
        host.sceneObject.SetActive(false);
        Assert.Equal("finally", TakeSteps());
        host.StartRoutine(Body());
        // On an inactive object, StartRoutine reports a problem and does not run even the first
        // step.
        Assert.Contains("inactive object", TakeProblem());
        Assert.Equal("", TakeSteps());

        host.sceneObject.SetActive(true);
        host.StartRoutine(Body());
        Engine.Object.Destroy(host);
        Frame.Run(0.0);
        // "frame" is missing, so the destroyed component's routine ended without being resumed
        // once more.
        Assert.Equal("first finally", TakeSteps());
    }

    [Theory]
    [InlineData("hidden", "finally off")]
    [InlineData("stopped", "finally")]
    [InlineData("destroyed", "finally")]
    [InlineData("hidden by its last step", "finally")]
    public void CallbackRunsOnlyWhenObjectIsDeactivated(string cause, string expected)
    {
        // In the last case the routine hides the object and then runs to its own end, so it is
        // complete and not cut off, and the callback stays silent. An unwanted "off" would come
        // after "finally" and fail the EndsWith check.
        Routine routine = host.StartRoutine(Body(), () => steps.Add("off"));
        if (cause == "hidden")
            host.sceneObject.SetActive(false);
        else if (cause == "stopped")
            routine.Stop();
        else if (cause == "destroyed")
            Engine.Object.DestroyImmediate(host.sceneObject);
        else
            Frame.Run(0.0);
        Assert.EndsWith(expected, TakeSteps());

        IEnumerator Body()
        {
            try
            {
                yield return null;
                host.sceneObject.SetActive(false);
            }
            finally
            {
                steps.Add("finally");
            }
        }
    }

    /// <summary>
    /// Is disposable only so that the test can see whether a routine disposes what it waits for.
    /// The operation belongs to whoever created it.
    /// </summary>
    sealed class Operation : AsyncOperation, IDisposable
    {
        public bool disposed;

        public void Dispose() => disposed = true;

        public void Complete() => Finish();
    }

    [Fact]
    public void RoutineWaitsForOperationWithoutDisposingIt()
    {
        var operation = new Operation();
        Routine first = host.StartRoutine(WaitFor(operation, "operation"));
        host.StartRoutine(WaitFor(first, "routine"));
        Frame.Run(0.0);
        Assert.Equal("", TakeSteps());
        operation.Complete();
        Frame.Run(0.0);
        // The second routine waits for the first and still ends in the same frame, without needing
        // another one.
        Assert.Equal("operation routine", TakeSteps());
        Assert.False(operation.disposed);

        IEnumerator WaitFor(object operationOrRoutine, string step)
        {
            yield return operationOrRoutine;
            steps.Add(step);
        }
    }

    [Fact]
    public void ExceptionEndsOnlyItsRoutine()
    {
        host.StartRoutine(Broken());
        host.StartRoutine(Inner());
        Frame.Run(0.0);
        Assert.Contains("broken", TakeProblem());
        Assert.Equal("inner", TakeSteps());

        static IEnumerator Broken()
        {
            // Yields first so that the exception is thrown inside Frame.Run and not inside
            // StartRoutine.
            yield return null;
            throw new InvalidOperationException("broken");
        }
    }
}
