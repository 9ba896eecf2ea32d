"""Measures the time of a timer from its creation to its callback in nanoseconds, while a given number of timers is pending."""
import time


def xtimers(pending, measured):
    import chrono
    import xtimer

    clock = chrono.manual_steady_clock()
    manager = xtimer.manual_steady_timer_mgr(clock)
    for i in range(pending):
        manager.add_timer(1_000_000 + i * 7919 % pending, print, 1)
    start = time.perf_counter_ns()
    for i in range(measured):
        manager.add_timer(i % 1000, ignore, 1)
    clock.set_now(1000)
    manager.tick()
    assert manager.size() == pending
    return (time.perf_counter_ns() - start) / measured


def loop_timers(pending, measured):
    import chrono
    from dido import asio

    ioc = asio.IOContext()
    now = chrono.steady_clock.now()
    hour = chrono.hours(1)
    kept = [asio.add_timer(ioc, now + hour + i * 7919 % pending * hour / 1000, hour, print, 1) for i in range(pending)]
    start = time.perf_counter_ns()
    fired = [asio.add_timer(ioc, now, 0, ignore, 1) for _ in range(measured)]
    left = measured
    while left:
        left -= ioc.poll()
    return (time.perf_counter_ns() - start) / measured


def ignore(*arguments):
    pass
