"""What the content has, by its path."""

from Ambrix.AssetBundles import AssetSystem
from Engine import Object, SceneObject


def load(path, kind=SceneObject):
    return AssetSystem.LoadAssetSync(path, kind).AssetObject


def make(path):
    """A thing of its own from a template."""
    return Object.Instantiate(load(path))
