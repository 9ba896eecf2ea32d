"""How the things on the sandbox map stand, such as which bridges are down. Those that come later are put into the same state."""

from VoskProject import SandboxEventManager

states = {}  # the numbers of the things' controllers by their names, for each event


def change(event, name, value):
    """Sets a number of the controllers of all things that listen to an event."""
    states.setdefault(event, {})[name] = value
    manager = SandboxEventManager.get_Instance()
    if manager:
        manager.Dispatch(event, [name, value])


def InitState(thing, event):
    """The client calls this for each new SandboxAnimatorState."""
    for name, value in states.get(event, {}).items():
        thing.OnStateChange([name, value])
