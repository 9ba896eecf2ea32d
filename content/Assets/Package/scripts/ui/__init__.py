"""Functions that the client calls for its user interface."""
