"""Measures calls between scripts and native code: the same statements for each module, alternately."""
import time

CASES = {
    "call": ("Add(a, b)", 200_000),
    "method": ("thing.Move(d, text)", 200_000),
    "read": ("thing.size", 300_000),
    "write": ("thing.size = a", 300_000),
    "make": ("Thing(a)", 100_000),
    "operator": ("u + v", 200_000),
    "component": ("u.x", 300_000),
    "make vector": ("Vector3(d, d, d)", 100_000),
}


def build(statement):
    # Compile a separate function for each module, because the interpreter specializes the bytecode for the types that it
    # encounters.
    code = "def f(n, now, Add, thing, Thing, u, v, Vector3, a, b, d, text):\n    start = now()\n    for _ in range(n):\n"
    code += ("        " + statement + "\n") * 10 + "    return (now() - start) / (n * 10)\n"
    names = {}
    exec(code, names)
    return names["f"]


def exported():
    # The module of an exported class has no functions of its own: they are static methods of the class.
    from types import SimpleNamespace
    from Exported import Thing
    return SimpleNamespace(Thing=Thing, Add=Thing.Add, CallBack=Thing.CallBack)


def add(a, b):
    return a + b


def measure(modules, rounds):
    """Returns the median time of a statement in nanoseconds for each case and module."""
    runs = []
    for case, (statement, n) in CASES.items():
        for name, (functions, vectors) in modules.items():
            thing, u, v = functions.Thing(5), vectors.Vector3(1.0, 2.0, 3.0), vectors.Vector3(0.5, 0.25, 0.125)
            assert functions.Add(1234, 4321) == 5555 and thing.Move(1.5, "walk_forward") == 13.5 and (u + v).x == 1.5
            arguments = functions.Add, thing, functions.Thing, u, v, vectors.Vector3, 1234, 4321, 1.5, "walk_forward"
            runs.append((case, name, build(statement), n // 10, arguments))
    times = {}
    for round in range(-3, rounds):  # the first rounds are a warm-up
        for case, name, f, n, arguments in runs:
            times.setdefault((case, name), []).append(f(n, time.perf_counter_ns, *arguments))
        for name, (functions, _) in modules.items():
            times.setdefault(("call back", name), []).append(functions.CallBack(add, 100_000))
        if round < 0:
            times.clear()
            time.sleep(0.15)
    return {f"{case}/{name}": sorted(all)[len(all) // 2] for (case, name), all in times.items()}
