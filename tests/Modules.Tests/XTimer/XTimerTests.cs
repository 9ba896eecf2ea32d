using Tests.Scripts;

namespace Modules.Tests.XTimer;

public class XTimerTests
{
    /// <summary>Creates a timer manager with a clock that only the script advances.</summary>
    const string Setup = """
        import xtimer, gc, weakref
        from chrono import *
        clock = manual_steady_clock()
        mgr = xtimer.manual_steady_timer_mgr(clock)
        fired = []
        def note(timer, now):
            fired.append(now.time_since_epoch() / milliseconds(1))
        def at(ms):
            clock.set_now(ms)
            mgr.tick()


        """;

    [Theory]
    // A timer with a limited number of repetitions.
    [InlineData(
        "t = mgr.add_timer(100, note, 3)\nfor ms in range(0, 600, 50): at(ms)\nassert fired == [100, 200, 300] and mgr.size() == 0"
    )]
    // A late tick fires the timer once. The next time keeps the rhythm.
    [InlineData(
        "t = mgr.add_timer(100, note)\nat(350)\nassert fired == [350] and t.expire().time_since_epoch() == milliseconds(400)"
    )]
    // If a timer fires exactly on time, its next time is one interval later.
    [InlineData(
        "t = mgr.add_timer(clock.now() + seconds(1), seconds(2), note)\nat(1000)\nat(1000)\nassert fired == [1000] and t.expire().time_since_epoch() == seconds(3)"
    )]
    [InlineData("mgr.add_timer(0, note, 2)\nat(1)\nat(1)\nat(1)\nassert fired == [1, 1]")]
    [InlineData(
        "t = mgr.add_timer(100, note)\nt.cancel()\nassert mgr.size() == 1\nat(100)\nassert fired == [] and mgr.size() == 0"
    )]
    [InlineData("for ms in (1000, 500, 1000): mgr.add_timer(ms, note)\nassert mgr.stat() == {1000: 2, 500: 1}")]
    [InlineData(
        "order = []\nfor i in range(20): mgr.add_timer(10, lambda t, now, i=i: order.append(i), 1)\nat(10)\nassert order == list(range(20))"
    )]
    // A handler may add and cancel timers and call tick. New timers wait for the next tick.
    [InlineData(
        "a = mgr.add_timer(10, lambda t, now: (b.cancel(), mgr.add_timer(0, note, 1), mgr.tick()), 1)\nb = mgr.add_timer(10, note)\nat(10)\nassert fired == [10] and mgr.size() == 0"
    )]
    [InlineData("at(1)\nfor repeat in (1, -1): mgr.add_timer(duration.max(), note, repeat)\nat(2)\nassert fired == []")]
    [InlineData("assert xtimer.get_timer_mgr(clock) is mgr and mgr.clock() is clock")]
    // A script can get the manager from the clock each time. The manager keeps its timers, and is released with the clock.
    [InlineData(
        "c = manual_steady_clock()\nxtimer.get_timer_mgr(c).add_timer(10, note)\nc.set_now(10)\nxtimer.get_timer_mgr(c).tick()\nassert fired == [10]\nc = weakref.ref(c)\ngc.collect()\nassert c() is None"
    )]
    [InlineData(
        "m = xtimer.get_timer_mgr(mutable_system_clock())\nassert type(m) is xtimer.mutable_sys_timer_mgr and type(m.add_timer(5, note)) is xtimer.mutable_sys_timer"
    )]
    [InlineData(
        "assert xtimer.sys_timer_mgr().clock().now().clock is system_clock and type(xtimer.rel_steady_timer_mgr().clock()) is relative_steady_clock"
    )]
    public void ScriptUsesTimers(string script) => Python.RunScript(Setup + script);

    [Theory]
    [InlineData("mgr.add_timer(0, note)", "IntervalTooShort: interval too short")]
    [InlineData("xtimer.sys_timer_mgr(None)", "InvalidClock: Clock can not be null.")]
    [InlineData(
        "mgr.add_timer(steady_clock.now(), 5, note)",
        "TypeError: Argument is not a duration or time_point object of same clock."
    )]
    [InlineData("mgr.add_timer(5, None)", "TypeError")]
    public void InvalidCallRaisesError(string script, string error) => Python.AssertRaises(error, Setup + script);

    [Fact]
    public void ExceptionInHandlerDoesNotStopTimers() =>
        Python.RunScript(
            Setup
                + """
                def fail(timer, now):
                    raise ValueError('mine')
                first = mgr.add_timer(100, fail)
                mgr.add_timer(100, note)
                try:
                    at(100)
                    assert False
                except ValueError as e:
                    assert str(e) == 'mine'
                assert mgr.size() == 2 and first.expire().time_since_epoch() == milliseconds(200)
                mgr.tick()
                assert fired == [100]
                """
        );

    /// <summary>
    /// The manager keeps its timers alive and is released together with them, even if handlers reference the manager.
    /// </summary>
    [Fact]
    public void TimersAreReleasedWhenTheyCannotFireAgain() =>
        Python.RunScript(
            Setup
                + """
                timer = weakref.ref(mgr.add_timer(100, note, 1))
                gc.collect()
                assert timer() is not None
                at(100)
                assert fired == [100] and timer() is None

                other = xtimer.manual_steady_timer_mgr(clock)
                timer = weakref.ref(other.add_timer(100, lambda t, now, m=other: m.size()))
                manager = weakref.ref(other)
                del other
                gc.collect()
                assert manager() is None and timer() is None
                """
        );
}
