/*
 * Builds reference cycles between a Python Screen and client objects such as tweens, event
 * triggers, lists and downloads, then checks through weak references and recorded calls when the
 * Screen is let go. RunScript puts Prelude before each test's script and supplies sys.frames and
 * sys.collect, which lead back to RunFrames and CollectGarbage. A script drops its own references
 * first, then collects, so that only references held elsewhere can keep the Screen alive.
 */
using Engine;
using Interpreter.Binding;
using ScriptHost;
using Tests.Scripts;

namespace ScriptApi.Tests;

/// <summary>Tests that script objects are released although they and client objects reference each other.</summary>
public class ScriptObjectLifetimeTests
{
    /// <summary>
    /// Defines <c>frames</c>, which runs 20 frames, <c>collect</c>, which runs both garbage collectors, and <c>Screen</c>,
    /// which stores the client object that <c>make</c> creates.
    /// </summary>
    const string Prelude = """
        import sys, weakref
        from Engine import *
        from Engine.Events import EventKind, EventTrigger
        from Engine.UI import RectTransform, ScrollView
        from VoskEngine import *
        from VoskProject import SandboxEventManager
        from VOSKKaldor import KaldorManager
        from vosk_math import Vector3
        frames, collect = sys.frames, sys.collect

        class Screen:
            def __init__(self, make):
                self.calls = []
                self.thing = SceneObject('Thing')
                self.kept = make(self, self.thing)
            def hear(self, *values):
                self.calls.append(values)
                return 0.0

        def move(self, seconds, *ended):
            return self.thing.transform.TweenPosition(Vector3(1, 0, 0), seconds, 1, True, *ended)

        def clicks(self, thing):
            trigger = thing.AddComponent(EventTrigger)
            trigger.AddTrigger(EventKind.PointerClick, self.hear)
            return trigger

        def map_events(self, thing):
            manager = thing.AddComponent(SandboxEventManager)
            manager.RegisterEvent(1, 'door', self.hear)
            return manager

        def entries(self, thing):
            view = thing.AddComponent(ScrollView)
            view.content = SceneObject('Content').AddComponent(RectTransform)
            view.content.SetParent(thing.transform)
            item = SceneObject('Item')
            item.AddComponent(RectTransform)
            screens = VerticalScrollList(view, item, None)
            screens.Add({'of': self})
            return screens

        def download(self, thing):
            task = KaldorManager.CreateSingleTask('http://127.0.0.1:1/news', 'news', '/tmp')
            task.DownloadDeleteEvent += self.hear
            task.Start()
            task.Cancel(False)
            return task

        def mode(self, thing):
            mode = CameraPythonMode()
            mode.exitCallback = self.hear
            return mode

        """;

    /// <summary>
    /// Each case gives a Python expression for the make argument of Screen, and whether the scene
    /// object must be destroyed before the Screen can go. The tween of 9 seconds needs this, as two
    /// calls of frames cover only 4 seconds, while those of 0 seconds have ended. The bool is
    /// inserted as True or False, which Python reads as its own literals.
    /// </summary>
    [Theory]
    [InlineData("lambda self, thing: move(self, 0, self.hear)", false)]
    [InlineData("lambda self, thing: move(self, 0, lambda: self.hear())", false)]
    [InlineData("lambda self, thing: thing.transform.TweenValue(self.hear, self.hear, 1, 0, 1, True, self.hear)", false)]
    [InlineData("lambda self, thing: move(self, 9, self.hear)", true)]
    [InlineData("clicks", true)]
    [InlineData("map_events", true)]
    [InlineData("entries", true)]
    [InlineData("mode", true)]
    [InlineData("download", false)]
    public void ScriptObjectIsReleasedAfterUse(string make, bool isDestroyed) =>
        RunScript(
            $"""
            screen = Screen({make})
            frames()
            if {isDestroyed}:
                Object.DestroyImmediate(screen.thing)
            screen = weakref.ref(screen)
            frames()
            collect()
            assert screen() is None
            """
        );

    /// <summary>
    /// The two tweens of 0 seconds call back once each, and once more after Restart, which makes
    /// four calls. The fifth comes from a running tween after the script has deleted screen and the
    /// loop variable tween, which also leads to the Screen. The list is held in calls so that it
    /// can still be read then.
    /// </summary>
    [Fact]
    public void RestartedAndRunningTweensCallScriptObject() =>
        RunScript(
            """
            screen = Screen(lambda self, thing: [move(self, 0, self.hear), move(self, 0, lambda: self.hear('again'))])
            frames()
            collect()
            for tween in screen.kept:
                tween.Restart()
            frames()
            assert screen.calls == [(), ('again',), (), ('again',)], screen.calls
            calls = screen.calls
            move(screen, 1, screen.hear)
            del screen, tween
            collect()
            frames()
            assert len(calls) == 5, calls
            """
        );

    /// <summary>
    /// Cancelling the two tasks in download makes two calls. The second task is then started again,
    /// and its event handler must keep the Screen alive through a collection until the last Cancel
    /// brings the third call.
    /// </summary>
    [Fact]
    public void ScriptObjectIsKeptWhileDownloadRuns() =>
        RunScript(
            """
            screen = Screen(lambda self, thing: [download(self, thing), download(self, thing)])
            frames()
            running, calls = screen.kept[1], screen.calls
            running.Start()
            screen = weakref.ref(screen)
            collect()
            assert screen()
            running.Cancel(False)
            frames()
            assert len(calls) == 3, calls
            """
        );

    /// <summary>
    /// Makes the same preparations as ClientScript.Run, but sets the two functions on sys before
    /// Prelude runs, because Prelude reads them at its top.
    /// </summary>
    static void RunScript(string script) =>
        Python.Run(() =>
        {
            MainThread.Claim();
            VAzavizBinder.Bind();
            using var sys = PyObject.Import("sys");
            sys.Set("frames", PyClosure.Of(RunFrames));
            sys.Set("collect", PyClosure.Of(CollectGarbage));
            Python.Execute(Prelude + script);
        });

    static bool RunFrames()
    {
        // Twenty frames of 0.1 make 2 seconds, enough for a tween of 1 second to end.
        for (int i = 0; i < 20; i++)
            Frame.Run(0.1);
        return true;
    }

    static bool CollectGarbage()
    {
        // A chain of references can cross between Python and .NET several times, and each
        // collector frees only what the other has let go, so one round may not be enough. Within a
        // round, pending finalizers finish before CollectUpdate is called.
        for (int i = 0; i < 3; i++)
        {
            Python.Execute("import gc\ngc.collect()");
            GC.Collect();
            GC.WaitForPendingFinalizers();
            VAzavizEnv.CollectUpdate();
        }
        return true;
    }
}
