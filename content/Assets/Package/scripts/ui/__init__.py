"""What the client and the scripts show on the screen."""
