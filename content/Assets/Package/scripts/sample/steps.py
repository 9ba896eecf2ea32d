"""Runs functions in steps over several frames. Each yield returns the seconds until the next step:

    def greet():
        wave()
        yield 2.5
        sit_down()

    greeting = run(greet())

stop(greeting) cancels the remaining steps.
"""

import sample

running = {}  # the game time of the next step by generator


def run(steps):
    running[steps] = 0
    return steps


def stop(steps):
    running.pop(steps, None)


def is_running(steps):
    return steps in running


def tick(frame, now):
    for steps, time in list(running.items()):
        if steps in running and now >= time and not sample.call_safely(resume, steps, now):
            stop(steps)


def resume(steps, now):
    seconds = next(steps, None)
    if seconds is None:
        stop(steps)
    else:
        running[steps] = now + seconds
