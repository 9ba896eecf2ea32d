/*
 * Registers callbacks on records and their containers, changes, loads or releases those, and
 * compares the calls with an expected list. Most scripts start with Prelude, whose listen function
 * appends to the shared list told and whose heard function returns and empties it, so an assertion
 * covers what happened since the previous heard. Order matters in these comparisons: the innermost
 * container reports first and the root last. The test of the hooks keeps its own lists, because
 * AfterInitFieldData and BeforeDestroy are methods of the record classes and need no registration.
 */
namespace Modules.Tests.XField;

/// <summary>Tests which events scripts receive, and when.</summary>
public class EventTests
{
    /// <summary>
    /// The default e=e fixes the event for each lambda; without it, they would all see the last
    /// event of the loop. It stands after *args, so positional arguments of an event cannot
    /// overwrite it. The slice e[8:-2] shortens the event to the readable part, such as
    /// 'any_change'. listen returns the ids in the order of its events, which a test needs to
    /// unregister one of them. heard copies the list before clearing it, as the caller would
    /// otherwise get an empty one.
    /// </summary>
    const string Prelude = """
        told = []
        E = DynamicDictEvent
        def listen(name, container, *events):
            return [container.RegisterFieldEvent(e, lambda *args, e=e: told.append((name, e[8:-2], *args))) for e in events]
        def heard():
            now = told[:]
            told.clear()
            return now

        """;

    /// <summary>
    /// Setting count to 1 reports nothing because 1 is already its default. Setting it to 2 travels
    /// upwards, and each level names its own entry: 'count' in the item, key 5 in the bag, 'bag' in
    /// the hero. ids[3] belongs to ANY_CHANGE, the fourth event, so afterwards the bag tells only
    /// of added, replaced and deleted keys. A deletion also passes the removed value. The last two
    /// changes come from a vector and a list without listeners and still reach the hero.
    /// </summary>
    [Fact]
    public void ChangesAreReportedUpToRoot() =>
        RecordScript.Run(
            Prelude
                + """
                hero = Hero()
                item = hero.bag.setdefault(5, Item())
                listen('hero', hero, E.ANY_CHANGE); listen('item', item, E.ANY_CHANGE)
                ids = listen('bag', hero.bag, E.ADD_ITEM, E.DEL_ITEM, E.CHANGE_ITEM, E.ANY_CHANGE)
                item.count = 1
                assert heard() == []
                item.count = 2
                assert heard() == [('item', 'any_change', 'count'), ('bag', 'any_change', 5), ('hero', 'any_change', 'bag')]
                hero.bag.UnregisterFieldEvent(E.ANY_CHANGE, ids[3])
                hero.bag[6] = one = Item(); hero.bag[6] = two = Item(); del hero.bag[6]
                assert [e for e in heard() if e[0] == 'bag'] == [('bag', 'add_item', 6), ('bag', 'change_item', 6), ('bag', 'del_item', 6, two)]
                hero.position.y = 3; hero.tags.append('a')
                assert heard() == [('hero', 'any_change', 'position'), ('hero', 'any_change', 'tags')]
                """
        );

    /// <summary>Initial data causes no events. Events for later data are raised after all of it was loaded.</summary>
    [Fact]
    public void LoadedChangesAreReported() =>
        RecordScript.Run(
            Prelude
                + """
                hero = Hero()
                listen('hero', hero, E.ANY_CHANGE); listen('bag', hero.bag, E.ADD_ITEM, E.DEL_ITEM, E.CHANGE_ITEM, E.ANY_CHANGE)
                hero.RegisterFieldEvent(E.ANY_CHANGE, lambda name: told.append(hero.level))
                hero.UnSerialize({'level': 2, 'bag': {5: {} } }, True, False)
                assert heard() == []
                hero.UnSerialize({'alive': True, 'speed': 4, 'level': 3}, False, False)
                assert heard() == [('hero', 'any_change', 'speed'), 3, ('hero', 'any_change', 'level'), 3]
                five = hero.bag[5]
                hero.bag.UnSerialize({'$del': [5, 99], '$set': {6: {} }, 7: {} }, False, False)
                assert heard() == [('bag', 'del_item', 5, five), ('bag', 'add_item', 6), ('bag', 'add_item', 7),
                    ('bag', 'any_change', None), ('hero', 'any_change', 'bag'), 3]
                """
        );

    /// <summary>A callback may change the container that calls it, and its exceptions do not affect other callbacks.</summary>
    [Fact]
    public void CallbacksCanChangeContainerAndFail() =>
        RecordScript.Run(
            Prelude
                + """
                import sys
                shown = []
                sys.excepthook = lambda kind, value, trace: shown.append(kind)
                hero = Hero()
                once = hero.RegisterFieldEvent(E.ANY_CHANGE, lambda name: (hero.UnregisterFieldEvent(E.ANY_CHANGE, once), 1 / 0))
                listen('hero', hero, E.ANY_CHANGE)
                hero.level = 2; hero.level = 3
                assert shown == [ZeroDivisionError] and len(heard()) == 2
                hero.bag[1] = Item()
                hero.bag[1].RegisterFieldEvent(E.ANY_CHANGE, lambda name: hero.ReleaseFields())
                hero.bag[1].count = 9
                sys.excepthook = sys.__excepthook__
                assert hero.field_is_destroyed and not hero.bag
                """
        );

    /// <summary>
    /// Whole inherits both hooks from Part, so the recorded class name tells them apart.
    /// AfterInitFieldData sees loaded values and, for a nested record, its parent. In the second
    /// load key 1 exists and is updated in place, so only the record under key 2 is initialized.
    /// BeforeDestroy runs from the outside in, while sizes and parents are still available. Its
    /// exceptions go to sys.excepthook and do not stop the release, and a second ReleaseFields
    /// calls no hook again.
    /// </summary>
    [Fact]
    public void HooksRunForEachNestedRecord() =>
        RecordScript.Run(
            """
            import sys
            calls, shown = [], []
            sys.excepthook = lambda kind, value, trace: shown.append(kind)
            class Part(FixedDict):
                size = IntField(**BOTH)
                def AfterInitFieldData(self): calls.append(('init', type(self).__name__, self.size, self.parent() is not None))
                def BeforeDestroy(self):
                    calls.append(('end', type(self).__name__, self.size, self.parent() is not None))
                    1 / 0
            class Parts(DynamicDict): __child__ = ChildField(ComplexField(cls=Part))
            class Whole(Part): parts = DictField(cls=Parts, key_type=int, **BOTH)
            whole = Whole()
            whole.UnSerialize({'size': 9, 'parts': {1: {'size': 1} } }, True, False)
            assert calls == [('init', 'Whole', 9, False), ('init', 'Part', 1, True)]
            calls.clear()
            whole.UnSerialize({'parts': {1: {'size': 2}, '$set': {2: {'size': 3} } } }, False, False)    # only one is new
            assert calls == [('init', 'Part', 3, True)]
            calls.clear()
            part, parts = whole.parts[1], whole.parts
            whole.ReleaseFields(); whole.ReleaseFields()
            sys.excepthook = sys.__excepthook__
            assert calls == [('end', 'Whole', 9, False), ('end', 'Part', 2, True), ('end', 'Part', 3, True)]
            assert shown == [ZeroDivisionError] * 3 and part.field_is_destroyed and part.parent() is None and not parts
            """
        );
}
