import time
from xfield import *

BOTH = dict(sync=SyncMode.ALL, persistent=PersistentMode.FIX)


class Item(FixedDict):
    count = IntField(default=0, **BOTH)


class Numbers(DynamicDict):
    __child__ = ChildField(IntField())


class Bag(DynamicDict):
    __child__ = ChildField(ComplexField(cls=Item))


class Scores(DynamicList):
    __child__ = ChildField(IntField())


class Hero(FixedDict):
    level = IntField(default=0, **BOTH)
    numbers = DictField(cls=Numbers, key_type=int, **BOTH)
    bag = DictField(cls=Bag, key_type=int, **BOTH)
    scores = ListField(cls=Scores, **BOTH)


def wide(size):
    """Creates a record with the given number of fields."""
    return type("Wide", (FixedDict,), {f"field{i}": IntField(default=0, **BOTH) for i in range(size)})()


def flush(record):
    record._SerializeSyncChangeFields(SyncMode.ALL)
    record.SerializeMongoUpdateDocuments(PersistentMode.FIX)
    record.ClearSyncChangeFields()
    record.ClearPersistentChangeFields()


def make(size):
    hero = Hero()
    for i in range(size):
        hero.numbers[i] = i
        hero.bag[i] = Item()
        hero.scores.append(i)
    record, numbers, scores, item = wide(size), hero.numbers, hero.scores, hero.bag[5]

    def field(i):
        record.field5 = i

    def number(i):
        numbers[5] = i

    def element(i):
        scores[5] = i

    def inside(i):
        item.count = i

    def flushed_field(i):
        record.field5 = i
        flush(record)

    def flushed_inside(i):
        item.count = i
        flush(hero)

    flush(hero)
    return {
        "a field of a record": field,
        "a value of a dict": number,
        "an element of a list": element,
        "a record inside a dict": inside,
        "and flush a field of a record": flushed_field,
        "and flush a record inside a dict": flushed_inside,
    }


def measure():
    """Returns the shortest time of a change in a small and in a large container. Both are measured alternately."""
    few, many = make(10), make(10_000)
    times = {}
    for name in few:
        best = [1.0, 1.0]
        for round in range(30):
            for size, change in enumerate((few[name], many[name])):
                start = time.perf_counter()
                for i in range(1000):
                    change(i)
                best[size] = min(best[size], (time.perf_counter() - start) / 1000)
        times[name] = tuple(best)
    return times
