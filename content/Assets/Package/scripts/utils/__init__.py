"""What the client's tools for developers call by name."""
