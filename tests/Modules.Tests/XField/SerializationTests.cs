/*
 * Runs Python scripts through RecordScript, which supplies the names they don't define, such as
 * Hero, Item, Bag, sync, save, ALL and SAVE. The scripts edit a record, flush it, and compare the
 * result with literal dictionaries. A record tracks two sets of pending changes: sync takes those
 * for other clients and returns None if there are none, while save takes those for the database
 * and returns an empty dictionary. UnSerialize goes the other way and must either apply its data
 * completely or raise TypeError and leave the record, its parts and its listeners untouched. The
 * literals fix the wire and storage formats, so an edit to them changes what counts as compatible.
 */
namespace Modules.Tests.XField;

/// <summary>Tests the serialized form of records, which the game server and stored documents share.</summary>
public class SerializationTests
{
    /// <summary>
    /// Follows one nested value through both kinds of flush. Loading with True as the second
    /// argument leaves nothing pending and skips the key 'unknown'. The field secret is saved but
    /// not synchronized, so it appears only in the update for the database, whose paths start at
    /// the root even when the gem itself is asked. Clearing the sync changes must leave the
    /// persistent ones pending, or they would never be saved. In the stored form, the key 2**63
    /// becomes a string and a new Item becomes {}, because values equal to their defaults are left
    /// out; loading must restore the integer key and the class.
    /// </summary>
    [Fact]
    public void NestedChangeIsFlushedSavedAndLoaded() =>
        RecordScript.Run(
            """
            hero = Hero()
            hero.UnSerialize({'level': 3, 'item': {'gem': {'power': 4}}, 'unknown': 1}, True, False)
            assert sync(hero) is None and save(hero) == {} and hero.item.gem.power == 4

            hero.item.gem.power = 9
            hero.item.gem.secret = 5
            assert hero.sync_field_dirty and hero.item.sync_field_dirty and hero.persistent_field_dirty
            assert hero._SerializeSyncChangeFields(ALL) == {'item': {'gem': {'power': 9}}}
            assert hero.item.gem.SerializeMongoUpdateDocuments(SAVE) == {'$set': {'item.gem.power': 9, 'item.gem.secret': 5}}
            assert hero.SerializeMongoUpdateDocuments(P.REALTIME) == {}
            hero.ClearSyncChangeFields()
            assert not hero.item.gem.sync_field_dirty and hero.item.gem.persistent_field_dirty and sync(hero) is None
            assert save(hero) == {'$set': {'item.gem.power': 9, 'item.gem.secret': 5}} and save(hero) == {}

            hero.bag[2**63] = Item()    # an unsigned number of 64 bits
            stored = hero.Serialize(SAVE, True, True)
            assert stored == {'level': 3, 'item': {'gem': {'power': 9, 'secret': 5}}, 'bag': {str(2**63): {} } }
            again = Hero()
            again.UnSerialize(stored, True, True)
            assert again.Serialize(SAVE, True, True) == stored and list(again.bag) == [2**63] and type(again.bag[2**63]) is Item
            """
        );

    /// <summary>
    /// Each call of after flushes both sets of changes, so every assertion sees just its own
    /// action, but later ones build on earlier state: the count of bag[5] can change only once the
    /// item was added. Inside a dictionary, a new record goes whole under '$set', a changed one is
    /// nested under its key, and removed keys are listed under '$del'. Adding, removing and adding
    /// key 5 again before a flush collapses into one '$set'. Replaced containers and edited lists
    /// are sent whole under '$set', whereas a changed component of a vector sends the full vector
    /// under its plain name.
    /// </summary>
    [Fact]
    public void ChangesHaveExpectedFormat() =>
        RecordScript.Run(
            """
            hero = Hero()
            def after(action):
                action()
                return sync(hero), save(hero)
            def set(target, name, value): return lambda: setattr(target, name, value)
            whole = {'count': 1}
            assert after(set(hero, 'level', 1)) == after(set(hero, 'local', 5)) == (None, {})    # unchanged; not tracked
            assert after(set(hero, 'title', 'x')) == ({'title': 'x'}, {'$set': {'title': 'x'} })
            assert after(lambda: hero.bag.__setitem__(5, Item())) == ({'bag': {'$set': {5: whole} } }, {'$set': {'bag.5': whole} })
            assert after(set(hero.bag[5], 'count', 2)) == ({'bag': {5: {'count': 2} } }, {'$set': {'bag.5.count': 2} })
            assert after(lambda: hero.bag.pop(5)) == ({'bag': {'$del': [5]} }, {'$unset': {'bag.5': 1} })
            assert after(lambda: (hero.bag.__setitem__(5, Item()), hero.bag.pop(5), hero.bag.__setitem__(5, Item()))) \
                == ({'bag': {'$set': {5: whole} } }, {'$set': {'bag.5': whole} })
            assert after(set(hero, 'bag', Bag())) == ({'$set': {'bag': {} } }, {'$set': {'bag': {} } })
            assert after(lambda: hero.scores.__setitem__('a', 1)) == ({'scores': {'a': 1} }, {'$set': {'scores.a': 1} })
            assert after(lambda: hero.tags.append('a')) == ({'$set': {'tags': ['a']} }, {'$set': {'tags': ['a']} })
            assert after(set(hero, 'position', Vector3(1, 2, 3))) == ({'$set': {'position': [1, 2, 3]} }, {'$set': {'position': [1, 2, 3]} })
            assert after(set(hero.position, 'x', 4)) == ({'position': [4, 2, 3]}, {'$set': {'position': [4, 2, 3]} })
            """
        );

    /// <summary>
    /// Nested parts can be read before they hold data, and reading them must not make them appear
    /// in the output. The part that was read must still be the one the record uses: after
    /// item.gem.power changes, hero.item is the same object and its data is included. A value that
    /// returns to its default is still written if defaults are requested, as [0, 0, 0] here, since
    /// a copy may have received x = 1 before. An explicitly assigned Item() is written as {'count':
    /// 1}, unlike one that was only read.
    /// </summary>
    [Fact]
    public void ReadingRecordDoesNotChangeIt() =>
        RecordScript.Run(
            """
            hero = Hero()
            before = hero.Serialize(-1, False, False)
            item, position = hero.item, hero.position
            hero.item.gem, hero.item.gems, hero.bag, hero.path
            assert hero.Serialize(-1, False, False) == before and 'item' not in before and 'position' not in before
            hero.item.gem.power = 5
            position.x = 1
            assert hero.Serialize(ALL, False, True) == {'item': {'gem': {'power': 5} }, 'position': [1, 0, 0]} and hero.item is item
            position.x = 0
            assert hero.Serialize(ALL, False, False)['position'] == [0, 0, 0]    # copies may still have another value
            hero.item = Item()
            assert hero.Serialize(ALL, False, False)['item'] == {'count': 1}
            """
        );

    /// <summary>The last value of each case is invalid. The other values must not be loaded or cause events either.</summary>
    [Theory]
    [InlineData("{'level': 5, 'position': [7, 8, 9], 'bag': {2: {}, 1: {'count': 7}, '$del': [3]}, 'title': 0}")]
    [InlineData(
        "{'$set': {'item': {'count': 4}, 'bag': {}, 'position': [4, 4, 4]}, 'tags': ['c'], 'items': [{}, {'count': ''}]}"
    )]
    [InlineData("{'item': {'gem': {'power': 9}, 'name': 'x'}, 'path': [[1, 1, 1]], 'scores': {'b': 2, '$set': {'c': 'd'} } }")]
    public void InvalidDataChangesNothing(string data) =>
        RecordScript.Run(
            $$"""
            hero, told = Hero(), []
            hero.UnSerialize({'bag': {1: {}, 3: {'count': 2} }, 'scores': {'a': 1}, 'tags': ['a', 'b'], 'items': [{'count': 3}]}, True, False)
            parts = hero.bag, hero.bag[1], hero.bag[3], hero.items[0], hero.item, hero.position
            for part in (hero, hero.bag, hero.scores, hero.item, hero.tags):
                for event in ('ADD_ITEM', 'DEL_ITEM', 'CHANGE_ITEM', 'ANY_CHANGE'):
                    part.RegisterFieldEvent(getattr(DynamicDictEvent, event), lambda *arguments: told.append(arguments))
            before = hero.Serialize(-1, False, False)
            for is_init in (False, True):
                try: hero.UnSerialize({{data}}, is_init, False)
                except TypeError: pass
                else: raise AssertionError()
                assert hero.Serialize(-1, False, False) == before and told == []
                assert parts == (hero.bag, hero.bag[1], hero.bag[3], hero.items[0], hero.item, hero.position)
                assert all(part.parent() for part in parts[:5]) and sync(hero) is None
            # All parts still report their changes.
            hero.bag[3].count, hero.items[0].count, hero.position.x, hero.item.gem.power = 9, 9, 9, 9
            assert sync(hero) == {'bag': {3: {'count': 9} }, 'item': {'gem': {'power': 9} }, 'position': [9, 0, 0],
                                  '$set': {'items': [{'count': 9}]} }
            """
        );

    /// <summary>Data that is loaded between a change and its flush replaces the change.</summary>
    [Fact]
    public void LoadedDataReplacesPendingChanges() =>
        RecordScript.Run(
            """
            hero = Hero()
            hero.bag[5] = Item()
            hero.bag.UnSerialize({'$del': [5]}, False, False)
            assert sync(hero) == {'bag': {'$del': [5]} } and save(hero) == {'$unset': {'bag.5': 1} }
            hero.bag.UnSerialize({5: {} }, False, False)
            assert sync(hero) is None and save(hero) == {}
            del hero.bag[5]
            hero.bag.UnSerialize({5: {'count': 4} }, False, False)
            assert sync(hero) == {'bag': {'$set': {5: {'count': 4} } } } and save(hero) == {'$set': {'bag.5': {'count': 4} } }
            """
        );

    /// <summary>
    /// Modes are bit flags, and a call selects the fields that share a bit with its argument; -1
    /// has all bits set and so selects every mode. Here level belongs to ALL, title to OWN and
    /// server to INIT. A field with only INIT is part of a full serialization but is never sent as
    /// a change: after server goes from 7 to 8, the changes for INIT are empty, while Serialize
    /// returns 8.
    /// </summary>
    [Fact]
    public void SyncModesSelectFields() =>
        RecordScript.Run(
            """
            hero = Hero()
            assert hero.Serialize(S.INIT, False, False) == {'server': 7}
            hero.server, hero.title, hero.level = 8, 'x', 2
            assert hero._SerializeSyncChangeFields(S.OWN) == {'title': 'x'} and hero._SerializeSyncChangeFields(S.ALL) == {'level': 2}
            assert hero._SerializeSyncChangeFields(S.INIT) == {}
            assert hero.Serialize(S.OWN | S.INIT, False, True) == {'server': 8, 'title': 'x'}
            assert hero.Serialize(-1, False, True) == {'level': 2, 'server': 8, 'title': 'x'}
            """
        );

    /// <summary>Elements without their own modes use those of the dictionary. Other elements keep their modes.</summary>
    [Fact]
    public void ElementsInheritModesOfContainer() =>
        RecordScript.Run(
            """
            class Own(DynamicDict): __child__ = ChildField(IntField(sync=S.OWN))
            class Any(DynamicDict): __child__ = ChildField(IntField())
            class Both(FixedDict):
                own = DictField(cls=Own, sync=S.ALL)
                any = DictField(cls=Any, sync=S.ALL | S.OWN)
            both = Both()
            both.own['a'] = both.any['a'] = 1
            assert both._SerializeSyncChangeFields(S.ALL) == {'any': {'a': 1} }
            assert both._SerializeSyncChangeFields(S.OWN) == {'any': {'a': 1} }
            alone = Any()
            alone['a'] = 1
            assert sync(alone) == {'a': 1} == alone.Serialize(ALL, False, False)
            """
        );

    /// <summary>
    /// The getter receives the raw data of an element and returns the class to create. It must not
    /// run when there is no data: reading room.hand yields the declared class Item and leaves kinds
    /// empty. The load has three elements, and exactly three calls are expected: {'edge': 5} gives
    /// a Sword, {} an Item, and the hand a Sword. DecorateValue makes the same choice for a single
    /// value, which gets its parent once it is put into the chest; for a plain field like level it
    /// returns the value unchanged.
    /// </summary>
    [Fact]
    public void ValueClassCanDependOnData() =>
        RecordScript.Run(
            """
            class Sword(Item): edge = IntField(**BOTH)
            kinds = []
            def kind(data):
                kinds.append(data)
                return Sword if 'edge' in data else Item
            class Chest(DynamicDict): __child__ = ChildField(ComplexField(cls=Item, dynamic_cls_getter=kind))
            class Room(FixedDict):
                chest = DictField(cls=Chest, key_type=int, **BOTH)
                hand = ComplexField(cls=Item, dynamic_cls_getter=kind, **BOTH)
            room = Room()
            assert type(room.hand) is Item and not kinds
            room.UnSerialize({'chest': {1: {'edge': 5}, 2: {} }, 'hand': {'edge': 1} }, True, False)
            assert [type(room.chest[1]), type(room.chest[2]), type(room.hand)] == [Sword, Item, Sword] and len(kinds) == 3
            made = room.DecorateValue({'edge': 3}, Chest.__child__)
            room.chest[3] = made
            assert made.edge == 3 and made.parent() is room.chest and room.DecorateValue(5, Hero.level) == 5
            """
        );
}
