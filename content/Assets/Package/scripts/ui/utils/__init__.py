"""Small helpers for screens."""
