"""Times what scripts do at the boundary, the same statements for each module in turn."""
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
    # Compiled anew for each module: the interpreter specialises its bytecode by what it meets there.
    code = "def f(n, now, Add, thing, Thing, u, v, Vector3, a, b, d, text):\n    start = now()\n    for _ in range(n):\n"
    code += ("        " + statement + "\n") * 10 + "    return (now() - start) / (n * 10)\n"
    names = {}
    exec(code, names)
    return names["f"]


def exported():
    # Its module has classes only; the functions belong to one of them.
    from types import SimpleNamespace
    from Exported import Thing
    return SimpleNamespace(Thing=Thing, Add=Thing.Add, CallBack=Thing.CallBack)


def add(a, b):
    return a + b


def measure(modules, rounds):
    """The median nanoseconds of one statement, by case and module."""
    runs = []
    for case, (statement, n) in CASES.items():
        for name, (functions, vectors) in modules.items():
            thing, u, v = functions.Thing(5), vectors.Vector3(1.0, 2.0, 3.0), vectors.Vector3(0.5, 0.25, 0.125)
            assert functions.Add(1234, 4321) == 5555 and thing.Move(1.5, "walk_forward") == 13.5 and (u + v).x == 1.5
            arguments = functions.Add, thing, functions.Thing, u, v, vectors.Vector3, 1234, 4321, 1.5, "walk_forward"
            runs.append((case, name, build(statement), n // 10, arguments))
    times = {}
    for round in range(-3, rounds):  # the first rounds warm up the compiled code on both sides
        for case, name, f, n, arguments in runs:
            times.setdefault((case, name), []).append(f(n, time.perf_counter_ns, *arguments))
        for name, (functions, _) in modules.items():
            times.setdefault(("call back", name), []).append(functions.CallBack(add, 100_000))
        if round < 0:
            times.clear()
            time.sleep(0.15)
    return {f"{case}/{name}": sorted(all)[len(all) // 2] for (case, name), all in times.items()}
