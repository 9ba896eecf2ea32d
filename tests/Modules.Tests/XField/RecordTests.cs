/*
 * Exercises the record classes of RecordScript through Python scripts: access to fields, rejected
 * values, the behavior of dictionaries and lists, and the ownership of nested containers. Many
 * tests perform an operation that must fail and then check that nothing was left behind, either
 * through sync and save, which report recorded changes, or through parent() and the contents of
 * the containers. The ownership tests rest on one rule: a container has a single parent, and the
 * chain of parents leads to a root.
 */
namespace Modules.Tests.XField;

/// <summary>Tests records, dictionaries and lists with scripts.</summary>
public class RecordTests
{
    /// <summary>
    /// Setting level to None in Mage removes the inherited field, and GetClassFields lists the
    /// remaining names in sorted order. A field assigned to a finished class, such as wisdom,
    /// becomes usable after RefreshClassFields, which also gives it its name. Ghost shows how a
    /// record can hold ordinary attributes: helper is declared in the class, so the object accepts
    /// a value for it, whereas an undeclared name like lvl raises a TypeError. Deleting the
    /// object's value uncovers the None of the class again.
    /// </summary>
    [Fact]
    public void FieldsAreAttributesAndItems() =>
        RecordScript.Run(
            """
            hero = Hero()
            assert (hero.level, hero.speed, hero.title, hero.alive, hero.item.name) == (1, 0.0, '', True, None)
            hero.level = 5; hero['speed'] = 2
            assert hero['level'] == 5 and hero.speed == 2 and 'level' in hero and 'x' not in hero and 'speed' in list(hero)
            assert hero.bag is hero.bag and hero.bag.parent() is hero and hero.item.gem._GetRoot() is hero and hero.parent() is None
            for told in 'field_is_destroyed', 'sync_field_dirty':
                try: setattr(hero, told, True)
                except AttributeError: pass
                else: raise AssertionError(told)

            class Mage(Hero):
                mana = IntField(default=3)
                level = None        # not a field any more
            assert type(Hero) is FixedDictMeta and list(Mage.GetClassFields()) == sorted(set(list(hero)) - {'level'} | {'mana'})
            assert Mage().mana == 3 and Mage.mana is Mage.GetClassFields()['mana'] and isinstance(Mage.mana, Field)
            Mage.wisdom = IntField(default=8)
            Mage.RefreshClassFields()
            assert Mage()['wisdom'] == 8

            class Ghost(Hero):
                helper = None       # declared, so it is an ordinary attribute of the object
                @property
                def power(self): return self.helper
                @power.setter
                def power(self, value): self.helper = value
            ghost = Ghost()
            ghost.power = 5
            assert ghost.helper == 5 and Ghost.helper is None
            del ghost.helper
            assert ghost.power is None
            """
        );

    /// <summary>
    /// The script becomes the body of act, and the error is placed between double quotes in Python,
    /// so neither a double quote nor a backslash can be used in it as it stands. The message must
    /// match completely, including its spelling. After the failure, sync must return None and save
    /// an empty dictionary, which proves that no change was recorded before the error. Types are
    /// strict where Python is not: alive rejects 1, although bool is a subclass of int. The float
    /// field is more lenient and takes an int.
    /// </summary>
    [Theory]
    [InlineData("hero.level = 'x'", "set field with invalid type(str)")]
    [InlineData("hero.alive = 1", "set field with invalid type(int)")]
    [InlineData("hero.bag = {1: 2}", "set field with invalid type(dict)")]
    [InlineData("hero['lvl'] = 1", "Hero set field(lvl) error, field def miss")]
    [InlineData("hero.lvl = 1", "Hero set field(lvl) error, field def miss")]
    [InlineData("hero.bag['a'] = Item()", "accessing dynamic dict with incorrect key type, require(int), give(str)")]
    [InlineData("hero.bag[1] = Gem()", "set dynamic dict value with incorrect type, require(Item), give(Gem)")]
    [InlineData("hero.tags.append(1)", "set dynamic list value with incorrect type, require(str), give(int)")]
    [InlineData("hero.bag.update({})", "update is disable in dynamic dict")]
    [InlineData("Bag.fromkeys([1])", "fromkeys is disable in dynamic dict")]
    [InlineData("load({'level': 'x'})", "unserialize field(Hero.level) with invalid type(str)")]
    [InlineData("load([])", "unserialize data must be a dict obj")]
    [InlineData("load({'bag': {'$set': 1}})", "unserialize data $set must be a dict obj")]
    [InlineData("load({'bag': {'$del': 1}})", "unserialize data $del must be a list obj")]
    [InlineData("load({'tags': 1})", "dynamic list(Tags) unserialize data muse be a list obj, give(int)")]
    [InlineData("load({'position': [1, 2]})", "unserialize vector3 data must be a list obj with length 3")]
    [InlineData("hero.RegisterFieldEvent('x', 1)", "register field event callback is not callable")]
    [InlineData("hero.DecorateValue(1, 2)", "decorate value second args must be field obj")]
    [InlineData("IntField(default='x')", "int field default must be int type")]
    [InlineData("BooleanField(default=1)", "boolean field default must be boolean type")]
    [InlineData("FloatField(default='x')", "float field default must be float|int type")]
    [InlineData("StringField(default=1)", "string field default must be string type")]
    [InlineData("IntField().__get__(hero, Hero)", "the field has no name before its class calls RefreshClassFields()")]
    [InlineData("ComplexField(cls=1)", "complex field cls is not a type object")]
    [InlineData("ListField(cls=Bag)", "list field cls must be a dynamic list")]
    [InlineData("DictField(cls=Tags)", "dict field cls must be a fixed dict or dynamic dict")]
    [InlineData("DictField(cls=Bag, key_type=float)", "dict field key_type only support int|str type")]
    [InlineData("Vector3Field()", "vector3 field must set vector3 class")]
    [InlineData("ChildField(1)", "child field __init__ argument must be a field object")]
    [InlineData("ComplexField(cls=Item, dynamic_cls_getter=1)", "field dynamic_cls_getter must be a callable object")]
    [InlineData(
        "hero.DecorateValue({}, ComplexField(cls=Item, dynamic_cls_getter=lambda data: Gem))",
        "ComplexField dynamic_cls_getter return object's class must be subtype of field default cls(Item), give(Gem)"
    )]
    public void InvalidTypesAreRejectedAndChangeNothing(string script, string error) =>
        RecordScript.Run(
            $$"""
            hero = Hero()
            load = lambda data: hero.UnSerialize(data, False, False)
            def act():
                {{script}}
            raises(TypeError, "{{error}}", act)
            assert sync(hero) is None and save(hero) == {}
            """
        );

    /// <summary>These keys would have another meaning in the path of a database update.</summary>
    [Theory]
    [InlineData("a.b")]
    [InlineData("$set")]
    [InlineData("a\\0")]
    public void KeysWithMeaningInDatabaseUpdatesAreRejected(string key) =>
        RecordScript.Run(
            $$"""
            hero, scores = Hero(), {'$set': {'{{key}}': 1.0} }
            for act in (lambda: hero.scores.__setitem__('{{key}}', 1), lambda: hero.scores.UnSerialize(scores, True, True)):
                try: act()
                except ValueError: pass
                else: raise AssertionError()
            assert not hero.scores and save(hero) == {}
            """
        );

    /// <summary>
    /// An IntEnum key is stored as a plain int, so Slot.HAND and 2 find the same entry. pop also
    /// clears the parent, which leaves the item free for another container. The tags go from z, b,
    /// c, d through sort and reverse to z, d, c, b; removing c and the last element leaves z, d.
    /// Assigning the string 'x' to a slice inserts its characters. The += on hero.tags changes the
    /// list in place and then assigns it to the field that already holds it, which must be
    /// accepted.
    /// </summary>
    [Fact]
    public void ContainersBehaveLikePythonDictsAndLists() =>
        RecordScript.Run(
            """
            import enum
            class Slot(enum.IntEnum): HAND = 2
            hero = Hero()
            bag, scores, tags = hero.bag, hero.scores, hero.tags
            bag[Slot.HAND] = one = Item()
            assert bag[2] is one and type(list(bag)[0]) is int and len(bag) == 1 and 2 in bag and 3 not in bag and bag.get(3) is None
            assert bag.setdefault(2, Item()) is one and bag.pop(2) is one and one.parent() is None and bag.pop(2, 5) == 5
            for missing in (lambda: bag[9], lambda: bag.pop(9), lambda: bag.__delitem__(9)):
                try: missing()
                except KeyError as e: assert e.args == (9,)
                else: raise AssertionError()
            scores['a'] = 1; scores['b'] = 2.5
            assert dict(scores) == {'a': 1, 'b': 2.5} == scores and list(scores.items()) == [('a', 1), ('b', 2.5)]
            assert list(scores.keys()) == ['a', 'b'] and list(scores.values()) == [1, 2.5] and repr(scores) == "Scores({'a': 1, 'b': 2.5})"
            scores.clear()
            assert not scores

            tags.extend(['b', 'c']); tags.insert(0, 'a'); tags.append('d')
            assert tags == ['a', 'b', 'c', 'd'] and tags[-1] == 'd' and tags[1:3] == ['b', 'c'] and 'b' in tags and len(tags) == 4
            tags[0] = 'z'; tags.sort(); tags.reverse(); tags.remove('c'); del tags[-1]
            assert list(tags) == ['z', 'd'] and tags.pop() == 'd' and tags.index('z') == 0 and tags.count('z') == 1
            tags[1:] = 'x'; hero.tags += 'y'; tags.sort(key=ord, reverse=True)
            assert tags == ['z', 'y', 'x'] and list(reversed(tags)) == ['x', 'y', 'z']
            """
        );

    /// <summary>
    /// Assignment stores a copy, so the later v.x = 9 reaches neither hero, and changing
    /// a.position.y leaves b at (1, 2, 3). old is the vector that a held, (1, 5, 3); once it is
    /// replaced, old.x = 4 changes old but no longer a. The appended copy of v is (9, 2, 3).
    /// Setting its x to 1 after a sync is noticed by the list, which then sends its whole content,
    /// [[1, 2, 3]].
    /// </summary>
    [Fact]
    public void RecordsCopyAssignedVectors() =>
        RecordScript.Run(
            """
            a, b, v = Hero(), Hero(), Vector3(1, 2, 3)
            a.position = v
            b.position = a.position
            v.x = 9
            a.position.y = 5
            old = a.position
            a.position = Vector3(7, 7, 7)
            old.x = 4
            assert (a.position, b.position) == (Vector3(7, 7, 7), Vector3(1, 2, 3)) and old == Vector3(4, 5, 3)
            a.path.append(v)
            sync(a)
            a.path[0].x = 1
            assert sync(a) == {'$set': {'path': [[1, 2, 3]]}}
            """
        );

    /// <summary>
    /// The valid item stands before the invalid 5, so a list that attached its elements one by one
    /// would leave the item with a parent. Both attempts use the same item, and thus the first
    /// failure must leave it free for the second.
    /// </summary>
    [Fact]
    public void RejectedListDoesNotAffectItsElements() =>
        RecordScript.Run(
            """
            hero, item = Hero(), Item()
            for act in (lambda: hero.items.extend([item, 5]), lambda: hero.items.__setitem__(slice(0, 0), [item, 5])):
                try: act()
                except TypeError: pass
                else: raise AssertionError()
                assert item.parent() is None and not hero.items
            """
        );

    /// <summary>
    /// The key function receives the element itself, so save runs on the changed item in the middle
    /// of the sort. CPython makes a list appear empty while it is being sorted, so looking up an
    /// index in it fails with an IndexError. The final assertion makes sure that the item is back
    /// in its place after the error.
    /// </summary>
    [Fact]
    public void ListCannotBeSavedWhileItIsSorted() =>
        RecordScript.Run(
            """
            hero, item = Hero(), Item()
            hero.items.append(item)
            item.count = 5
            raises(IndexError, 'list index out of range', lambda: hero.items.sort(key=save))
            assert hero.items[0] is item
            """
        );

    /// <summary>A container can have only one parent, because it sends its changes under a single name.</summary>
    [Fact]
    public void ContainerCanHaveOnlyOneParent() =>
        RecordScript.Run(
            """
            hero, other, item = Hero(), Hero(), Item()
            hero.bag[1] = item
            for act in (
                lambda: hero.bag.__setitem__(2, item),
                lambda: setattr(hero, 'item', item),
                lambda: hero.items.append(item),
                lambda: other.bag.__setitem__(1, item),
            ):
                try: act()
                except ValueError as e: assert 'already part of a Bag' in str(e), e
                else: raise AssertionError()
            assert list(hero.bag) == [1] and not hero.items and not other.bag and item.parent() is hero.bag
            hero.bag[1] = item
            other.bag[1] = hero.bag.pop(1)
            assert item.parent() is other.bag
            # Elements of a list can be in two positions while they are exchanged.
            hero.items.extend([Item(), Item()])
            a, b = hero.items
            hero.items[0], hero.items[1] = b, a
            hero.items[:] = [a]
            assert a.parent() is hero.items and b.parent() is None
            """
        );

    /// <summary>
    /// The field next is added after the class statement because the name Node does not exist
    /// inside its own body, and RefreshClassFields then registers it. a.next can be read without an
    /// assignment; such a default has to be created on access, since creating it with the record
    /// would never end. The chain is a, a.next, a.next.next, and attaching either of the first two
    /// below the third would close a loop without a root. The root a has no parent yet, so the rule
    /// of a single parent would not reject it.
    /// </summary>
    [Fact]
    public void ContainerCannotContainItself() =>
        RecordScript.Run(
            """
            from xfield import *
            class Node(FixedDict): pass
            Node.next = ComplexField(cls=Node)
            Node.RefreshClassFields()
            a = Node()
            a.next.next = Node()
            for inside in (a, a.next):
                try: a.next.next.next = inside
                except ValueError: pass
                else: raise AssertionError()
            """
        );
}
