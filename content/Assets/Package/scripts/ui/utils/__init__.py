"""Helper functions for screens."""
