/*
 * Drives one hero through 6000 random edits and checks after each flush that its copies have
 * caught up. Changes for clients are loaded into a second Hero, and changes for the database are
 * merged into a plain dictionary by update, from which a new Hero is loaded; full serializations
 * are then compared. The two flushes are drawn separately, so changes of one kind can stay pending
 * while the other kind is flushed. An interval of 1 flushes after every edit, whereas 60 lets
 * about 60 edits accumulate and merge. The seed makes a failure repeatable, and the assertion
 * reports its step.
 */
namespace Modules.Tests.XField;

/// <summary>
/// Tests that flushed changes keep copies of a record up to date: the record of another client, and a document in the database.
/// The scripts apply the updates to the document as the database would.
/// </summary>
public class SynchronizationTests
{
    /// <summary>
    /// Starts at the left margin, like the script that includes it, because Python depends on
    /// indentation. The conflict check compares with a trailing dot: 'item' and 'item.gem.power'
    /// conflict, but 'item' and 'items' do not. Missing parents are created, so setting
    /// 'bag.5.count' to 2 in {} gives {'bag': {'5': {'count': 2}}}, with keys as strings. A parent
    /// must be a dictionary, so no path may lead into a list. Values are copied deeply; if the
    /// document shared objects with the record, later edits could reach it without an update and
    /// hide a missing one.
    /// </summary>
    const string Database = """
        import copy, random
        def update(document, changes):
            paths = sorted([*changes.get('$set', {}), *changes.get('$unset', {})])
            for path in paths:    # the database rejects updates of a value and its parts
                assert not any(other.startswith(path + '.') for other in paths), paths
            for path in paths:
                *parents, last = path.split('.')
                part = document
                for name in parents:
                    part = part.setdefault(name, {})
                    assert type(part) is dict, path
                if path in changes.get('$set', {}):
                    part[last] = copy.deepcopy(changes['$set'][path])
                else:
                    part.pop(last, None)

        """;

    /// <summary>Applies thousands of random changes on all levels, which are flushed at random intervals.</summary>
    [Theory]
    [InlineData(1, 5)]
    [InlineData(2, 1)]
    [InlineData(3, 60)]
    public void FlushedChangesKeepCopiesEqual(int seed, int flushInterval) =>
        RecordScript.Run(
            $$"""
            {{Database}}
            r = random.Random({{seed}})
            hero, client, document = Hero(), Hero(), {}
            number = lambda: r.randrange(6)
            def item():
                made = Item()
                made.count = number()
                if number() > 3: made.gem.power = number()
                if number() > 3: made.gems[str(number())] = Gem()
                return made
            def one(values):
                return r.choice(list(values) or [item()])
            def swap(values, a, b):
                values[a], values[b] = values[b], values[a]
            def exchange(values, a, b):
                first, second = values.pop(a), values.pop(b)
                values[a], values[b] = second, first
            def rename(values, a, b):
                values[b] = values.pop(a)
            changes = [
                lambda: setattr(hero, 'level', number()),
                lambda: setattr(hero, 'speed', number() / 2),
                lambda: setattr(hero, 'title', str(number())),
                lambda: setattr(hero, 'local', number()),
                lambda: setattr(hero, 'item', item()),
                lambda: setattr(hero, 'position', Vector3(number(), 0, 0)),
                lambda: setattr(hero.position, r.choice('xyz'), number()),
                lambda: setattr(hero.item.gem, 'power', number()),
                lambda: setattr(hero.item.gem, 'secret', number()),
                lambda: setattr(hero, 'bag', Bag()) if number() == 0 else None,
                lambda: hero.bag.__setitem__(number(), item()),
                lambda: hero.bag.pop(number(), None),
                lambda: hero.bag.clear() if number() == 0 else None,
                lambda: setattr(one(hero.bag.values()), 'count', number()),
                lambda: setattr(one(hero.bag.values()).gem, 'power', number()),
                lambda: one(hero.bag.values()).gems.__setitem__(str(number()), Gem()),
                lambda: one(hero.bag.values()).gems.pop(str(number()), None),
                lambda: setattr(one(one(hero.bag.values()).gems.values() or [Gem()]), 'secret', number()),
                lambda: len(hero.bag) > 1 and exchange(hero.bag, *r.sample(list(hero.bag), 2)),
                lambda: hero.bag and rename(hero.bag, one(hero.bag), number()),
                lambda: hero.scores.__setitem__(r.choice('abc'), number()),
                lambda: hero.scores.pop(r.choice('abc'), None),
                lambda: hero.tags.insert(number(), str(number())),
                lambda: hero.tags and hero.tags.pop(),
                lambda: hero.tags.sort(reverse=True),
                lambda: hero.path.append(Vector3(number(), number(), 0)),
                lambda: hero.path and setattr(one(hero.path), 'x', number()),
                lambda: hero.path.__delitem__(slice(0, 2)),
                lambda: hero.items.append(item()),
                lambda: len(hero.items) > 1 and swap(hero.items, 0, -1),
                lambda: hero.items and setattr(one(hero.items), 'count', number()),
                lambda: hero.items and setattr(one(hero.items).gem, 'power', number()),
                lambda: len(hero.items) > 3 and hero.items.clear(),
            ]
            for step in range(6000):
                r.choice(changes)()
                if r.randrange({{flushInterval}}) == 0:
                    sent = sync(hero)
                    if sent is not None:
                        before = copy.deepcopy(sent)
                        client.UnSerialize(sent, False, False)
                        assert sent == before    # the sender may still need it
                    assert client.Serialize(ALL, False, True) == hero.Serialize(ALL, False, True), (step, sent, client, hero)
                    assert not client.sync_field_dirty and not hero.sync_field_dirty
                if r.randrange({{flushInterval}}) == 0:
                    changed = save(hero)
                    update(document, changed)
                    loaded = Hero()
                    loaded.UnSerialize(document, True, True)
                    assert loaded.Serialize(SAVE, True, True) == hero.Serialize(SAVE, True, True), (step, changed, loaded, hero)
                    assert loaded.SerializeMongoUpdateDocuments(SAVE) == {} and save(hero) == {}
            """
        );
}
