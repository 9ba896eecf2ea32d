"""Functions that the client's developer tools call."""
