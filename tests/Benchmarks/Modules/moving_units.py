import random, time
from vosk_aoi import *
from vosk_math import Vector3

TICKS, UNITS = 200, 2000


def run(size, cell, step):
    """Returns medians for a tick: the time to move all units, the time to get the changes, and the number of changed units."""
    r = random.Random(1)
    aoi = AOI(size, size, cell)
    places = []
    for id in range(UNITS):
        config = UnitConfig()
        config.id, config.mask, config.interest_mask = id, 1, 1
        x, z = r.uniform(step, size - step), r.uniform(step, size - step)
        config.position = Vector3(x, 0, z)
        AddUnit(aoi, config)
        places.append((id, Vector3(x + step, 0, z), config.position))
    there = [(id, there) for id, there, back in places]
    back = [(id, back) for id, there, back in places]
    times = []
    for tick in range(TICKS):
        start = time.perf_counter()
        for id, position in back if tick % 2 else there:
            UpdateUnitPosition(aoi, id, position)
        moved = time.perf_counter()
        changed = GetAOIUpdateList(aoi)
        for id in changed:
            GetUnitAOIInfo(aoi, id)
        times.append((moved - start, time.perf_counter() - moved, len(changed)))
    return tuple(sorted(column)[TICKS // 2] for column in zip(*times))


def measure():
    for _ in range(2):  # the first run is a warm-up
        times = {"200 x 200 cells, all change cells": run(2000, 10, 10), "20 x 20 cells, few change cells": run(200, 10, 0.5)}
        time.sleep(0.3)
    return times
