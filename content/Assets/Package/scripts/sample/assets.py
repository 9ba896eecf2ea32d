"""Functions that load assets and create objects from templates."""

from Ambrix.AssetBundles import AssetSystem
from Engine import Object, SceneObject


def load(path, asset_type=SceneObject):
    return AssetSystem.LoadAssetSync(path, asset_type).AssetObject


def instantiate(path):
    """Creates an object from a template."""
    return Object.Instantiate(load(path))
