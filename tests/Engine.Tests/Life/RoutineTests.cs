using System.Collections;
using Engine;
using EngineTests.Objects;

namespace EngineTests.Life;

public class RoutineTests : EngineTest
{
    readonly List<string> steps = [];
    readonly Witness host;

    public RoutineTests() => host = new SceneObject("host").AddComponent<Witness>();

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

    string Steps()
    {
        string result = string.Join(" ", steps);
        steps.Clear();
        return result;
    }

    [Fact]
    public void ARoutineGoesOnWhenWhatItWaitsForHasCome()
    {
        Time.timeScale = 1f;
        while (Time.NextFixedStep()) { }
        Routine routine = host.StartRoutine(Body());
        Assert.Equal("first", Steps());
        Frame.Run(0.0);
        Assert.Equal("frame end", Steps());
        Frame.Run(0.0);
        Assert.Equal("", Steps());
        Frame.Run(0.03);
        Assert.Equal("fixed", Steps());
        Frame.Run(0.3);
        Assert.Equal("", Steps());
        Frame.Run(0.3);
        Assert.Equal("seconds inner", Steps());
        Frame.Run(0.0);
        Assert.Equal("after inner finally", Steps());
        Assert.True(routine.isDone);
    }

    [Fact]
    public void ARoutineEndsThatSwitchesItsObjectOffInItsFirstStep()
    {
        host.StartRoutine(SwitchOff());
        Frame.Run(0.0);
        Assert.Equal("off", Steps());

        IEnumerator SwitchOff()
        {
            steps.Add("off");
            host.sceneObject.SetActive(false);
            yield return null;
            steps.Add("continued");
        }
    }

    [Fact]
    public void ARoutineEndsWithItsObjectOrWhenItIsStopped()
    {
        Routine stopped = host.StartRoutine(Body());
        stopped.Stop();
        Assert.Equal("first finally", Steps());

        host.StartRoutine(Body());
        host.enabled = false;
        Frame.Run(0.0);
        Assert.Equal("first frame end", Steps());
        host.sceneObject.SetActive(false);
        Assert.Equal("finally", Steps());
        host.StartRoutine(Body());
        Assert.Contains("inactive object", TakeProblem());
        Assert.Equal("", Steps());

        host.sceneObject.SetActive(true);
        host.StartRoutine(Body());
        Engine.Object.Destroy(host);
        Frame.Run(0.0);
        Assert.Equal("first finally", Steps());
    }

    [Theory]
    [InlineData("hidden", "finally off")]
    [InlineData("stopped", "finally")]
    [InlineData("destroyed", "finally")]
    [InlineData("hidden by its last step", "finally")]
    public void WhoWaitsForTheEndOfARoutineHearsThatItsObjectIsSwitchedOff(string what, string expected)
    {
        Routine routine = host.StartRoutine(Body(), () => steps.Add("off"));
        if (what == "hidden")
            host.sceneObject.SetActive(false);
        else if (what == "stopped")
            routine.Stop();
        else if (what == "destroyed")
            Engine.Object.DestroyImmediate(host.sceneObject);
        else
            Frame.Run(0.0);
        Assert.EndsWith(expected, Steps());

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

    sealed class Operation : AsyncOperation, IDisposable
    {
        public bool disposed;

        public void Dispose() => disposed = true;

        public void End() => Finish();
    }

    [Fact]
    public void ARoutineWaitsForOperationsAndOtherRoutinesAndLeavesThemAlone()
    {
        var operation = new Operation();
        Routine first = host.StartRoutine(WaitFor(operation, "operation"));
        host.StartRoutine(WaitFor(first, "routine"));
        Frame.Run(0.0);
        Assert.Equal("", Steps());
        operation.End();
        Frame.Run(0.0);
        Assert.Equal("operation routine", Steps());
        Assert.False(operation.disposed);

        IEnumerator WaitFor(object what, string done)
        {
            yield return what;
            steps.Add(done);
        }
    }

    [Fact]
    public void AFaultEndsOnlyTheRoutine()
    {
        host.StartRoutine(Broken());
        host.StartRoutine(Inner());
        Frame.Run(0.0);
        Assert.Contains("broken", TakeProblem());
        Assert.Equal("inner", Steps());

        static IEnumerator Broken()
        {
            yield return null;
            throw new InvalidOperationException("broken");
        }
    }
}
