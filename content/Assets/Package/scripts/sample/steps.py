"""Lets something go on step by step. Each yield in a function says after how many seconds the next step comes:

    def greet():
        wave()
        yield 2.5
        sit_down()

    greeting = run(greet())

stop(greeting) breaks it off.
"""

import sample

running = {}  # at what time of the game each goes on


def run(steps):
    running[steps] = 0
    return steps


def stop(steps):
    running.pop(steps, None)


def is_running(steps):
    return steps in running


def tick(frame, now):
    for steps, time in list(running.items()):
        if steps in running and now >= time and not sample.attempt(go_on, steps, now):
            stop(steps)


def go_on(steps, now):
    seconds = next(steps, None)
    if seconds is None:
        stop(steps)
    else:
        running[steps] = now + seconds
