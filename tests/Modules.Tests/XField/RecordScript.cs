/*
 * Puts the Python source of a common set of record classes and helper functions in front of a
 * test's script and runs both as one. Run serves tests that consist of a script alone, and Execute
 * serves bodies that are already inside Python.Run. The classes are defined anew with each call,
 * so changes that a script makes to them do not carry over to the next.
 */
using Tests.Scripts;

namespace Modules.Tests.XField;

/// <summary>Runs scripts with the record classes that the tests use.</summary>
static class RecordScript
{
    /// <summary>Runs a script whose assertions must hold.</summary>
    public static void Run(string script) => Python.RunScript(Classes + script);

    /// <summary>Runs a script from a test body that is already on the interpreter's thread.</summary>
    public static void Execute(string script) => Python.Execute(Classes + script);

    /// <summary>
    /// A class must stand below those its fields refer to, as cls needs an existing type. Tests
    /// rely on the defaults: with count at 1, assigning 1 is no change. The fields of Hero differ
    /// in their modes so that synchronized and saved data can be told apart. sync and save clear
    /// the recorded changes after reading them, so a second call returns only what changed in
    /// between; without changes they give None and {}. raises compares the complete message, not a
    /// part of it.
    /// </summary>
    const string Classes = """
        from xfield import *
        from vosk_math import Vector3
        S, P = SyncMode, PersistentMode
        EVERYONE, SAVED = dict(sync=S.ALL), dict(persistent=P.FIX)
        BOTH = dict(sync=S.ALL, persistent=P.FIX)

        class Gem(FixedDict):
            power = IntField(default=1, **BOTH)
            secret = IntField(default=0, persistent=P.REALTIME)

        class Gems(DynamicDict):
            __child__ = ChildField(ComplexField(cls=Gem))

        class Item(FixedDict):
            count = IntField(default=1, **BOTH)
            name = StringField(**BOTH)
            gem = ComplexField(cls=Gem, **BOTH)
            gems = DictField(cls=Gems, **BOTH)

        class Bag(DynamicDict):
            __child__ = ChildField(ComplexField(cls=Item))

        class Tags(DynamicList):
            __child__ = ChildField(StringField())

        class Path(DynamicList):
            __child__ = ChildField(Vector3Field(cls=Vector3))

        class Items(DynamicList):
            __child__ = ChildField(ComplexField(cls=Item))

        class Scores(DynamicDict):
            __child__ = ChildField(FloatField())

        class Hero(FixedDict):
            level = IntField(default=1, **BOTH)
            speed = FloatField(**EVERYONE)
            title = StringField(default='', sync=S.OWN, persistent=P.FIX)
            server = IntField(default=7, sync=S.INIT)
            local = IntField(default=0)
            alive = BooleanField(default=True, **BOTH)
            position = Vector3Field(cls=Vector3, **BOTH)
            item = ComplexField(cls=Item, **BOTH)
            bag = DictField(cls=Bag, key_type=int, **BOTH)
            scores = DictField(cls=Scores, key_type=str, **BOTH)
            tags = ListField(cls=Tags, **BOTH)
            path = ListField(cls=Path, **BOTH)
            items = ListField(cls=Items, **BOTH)

        ALL, SAVE = S.OWN | S.ALL, P.FIX | P.REALTIME
        def sync(record, mask=ALL):
            changes = record._SerializeSyncChangeFields(mask)
            record.ClearSyncChangeFields()
            return changes
        def save(record, mask=SAVE):
            document = record.SerializeMongoUpdateDocuments(mask)
            record.ClearPersistentChangeFields()
            return document
        def raises(kind, text, action):
            try:
                action()
            except kind as e:
                assert text == str(e), str(e)
            else:
                raise AssertionError('nothing raised: ' + text)

        """;
}
