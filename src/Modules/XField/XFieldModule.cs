using Interpreter.Binding;

namespace Modules.XField;

/// <summary>
/// The module "xfield": records with declared fields, in which scripts store the state of players, items and everything else that
/// the game server sends. The containers check the types of their values and record changes, separately for other clients and
/// for the database.
/// <code>
/// class Item(FixedDict):
///     count = IntField(default=1, sync=SyncMode.ALL, persistent=PersistentMode.FIX)
///
/// class Bag(DynamicDict):
///     __child__ = ChildField(ComplexField(cls=Item))
///
/// class Hero(FixedDict):
///     bag = DictField(cls=Bag, key_type=int, sync=SyncMode.OWN, persistent=PersistentMode.FIX)
///
/// hero.bag[5].count = 3
/// hero._SerializeSyncChangeFields(SyncMode.OWN | SyncMode.ALL)     # {'bag': {5: {'count': 3}}}
/// hero.SerializeMongoUpdateDocuments(PersistentMode.FIX)           # {'$set': {'bag.5.count': 3}}
/// </code>
/// </summary>
[PyModule("xfield", Doc = "xfield module that provide automatic persistent,sync and data change event.")]
public static partial class XFieldModule
{
    /// <summary>
    /// The type <see cref="PersistentMode"/> under its correct name. The name of the type itself is misspelled in scripts, and
    /// scripts use both names.
    /// </summary>
    [Py("PersistentMode")]
    public static readonly Type Persistence = typeof(PersistentMode);
}
