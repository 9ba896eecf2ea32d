"""Keeps the state of objects on the sandbox map, such as lowered bridges. Objects that are created later get the same state."""

from VoskProject import SandboxEventManager

states = {}  # for each event, the controller parameters and their values


def change(event, name, value):
    """Sets a controller parameter of all objects that listen to an event."""
    states.setdefault(event, {})[name] = value
    manager = SandboxEventManager.get_Instance()
    if manager:
        manager.Dispatch(event, [name, value])


def InitState(animator_state, event):
    """Applies the current state to a new object. The client calls this function for each new SandboxAnimatorState."""
    for name, value in states.get(event, {}).items():
        animator_state.OnStateChange([name, value])
