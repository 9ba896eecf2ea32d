"""What objects with a CustomComponent do. A behaviour is whatever has functions for the steps of their lives, such as a module:

    custom_comp_manager.behaviours["door"] = door   # door.Start(object_id) runs for each component that is named "door"

The steps are Awake, OnEnable, Start, Update, FixedUpdate, LateUpdate, OnDisable and OnDestroy. A component tells only of those that it
is set to tell of; the client calls the functions below by their names.
"""

from functools import partial

behaviours = {}  # by the names of their components


def take(step, object_id, name):
    function = getattr(behaviours.get(name), step, None)
    if function:
        function(object_id)


_Awake = partial(take, "Awake")
_OnEnable = partial(take, "OnEnable")
_Start = partial(take, "Start")
_Update = partial(take, "Update")
_FixedUpdate = partial(take, "FixedUpdate")
_LateUpdate = partial(take, "LateUpdate")
_OnDisable = partial(take, "OnDisable")
_OnDestroy = partial(take, "OnDestroy")
