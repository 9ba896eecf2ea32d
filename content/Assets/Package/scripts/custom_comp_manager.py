"""Adds script behaviors to objects with a CustomComponent. A behavior is a module or object with functions for the events of a
component:

    custom_comp_manager.behaviors["door"] = door   # calls door.Start(object_id) for each component that is named "door"

The events are Awake, OnEnable, Start, Update, FixedUpdate, LateUpdate, OnDisable and OnDestroy. A component only reports the
events that are enabled in it. The client calls the functions below by name.
"""

from functools import partial

behaviors = {}  # component names and their behaviors


def dispatch(event, object_id, name):
    function = getattr(behaviors.get(name), event, None)
    if function:
        function(object_id)


_Awake = partial(dispatch, "Awake")
_OnEnable = partial(dispatch, "OnEnable")
_Start = partial(dispatch, "Start")
_Update = partial(dispatch, "Update")
_FixedUpdate = partial(dispatch, "FixedUpdate")
_LateUpdate = partial(dispatch, "LateUpdate")
_OnDisable = partial(dispatch, "OnDisable")
_OnDestroy = partial(dispatch, "OnDestroy")
