/*
 * Runs short scripts against the sample types and lets Python's assert judge them: a false one
 * raises an AssertionError, which RunScript throws as a PyError. Valid and invalid use have a
 * theory each, whose rows are appended to the same import lines. Two longer scripts derive Python
 * classes from native ones. The expected numbers come from the bodies of the sample types, so both
 * must change together.
 */
using Interpreter.Binding;
using Tests.Scripts;

namespace Interpreter.Tests;

/// <summary>Tests how scripts use native types and their instances.</summary>
public class TypeTests
{
    /// <summary>
    /// Some rows need a second look. Door(3)(1, b=2) is 1 + 2 + 3 = 6. Multiplication binds first,
    /// so Point(1, 2) + Point(3, 4) * 2 is (1 + 6, 2 + 8). Comparing a door with None or 3 must
    /// give unequal instead of a TypeError. The weakref row relies on reference counting: del d
    /// frees the door at once, so an extra reference kept by the binding would fail it.
    /// </summary>
    [Theory]
    [InlineData("d = Door(3); assert d.width == 3 and d.area == 6 and Door('four').width == 4 and Door(width=2).width == 2")]
    [InlineData("d = Door(3); d.width = 5; assert d.width == 5 and d.Self() is d and repr(d) == '<door 5>' == str(d)")]
    [InlineData("assert Door.__name__ == 'Door' and Door.__module__ == 'sample'")]
    [InlineData("assert Door.__doc__.startswith('A door.\\n\\nDoor(width: int')")]
    [InlineData("assert Door.area.__doc__ == 'In square metres.' and Door.feeling is sample.Mood")]
    [InlineData("d = Door(3); assert len(d) == 3 and d + 1 == 4 and 1 + d == 1004 and d(1) == 14 and d(1, b=2) == 6")]
    [InlineData("d = Door(3); assert d[1] == 'item 1' and d['a'] == 'key a' and 2 in d and 3 not in d")]
    [InlineData("d = Door(3); assert d == Door(3) and d != Door(2) and d != None and not d == 3 and Door.__hash__ is None")]
    [InlineData("d = Door(3); assert d.Sound(2) == '!!' and Door.Sound() == 'knock'")]
    [InlineData("g = sample.Gate(2, locked=True); assert g.locked and g.width == 2 and isinstance(g, Door) and g.Self() is g")]
    [InlineData("g = sample.Gate(2); assert g.passed == 0; g.Pass(None); assert g.passed == 1 and sample.Kind(g) == 'door 0'")]
    [InlineData("import weakref; d = Door(1); r = weakref.ref(d); assert r() is d; del d; assert r() is None")]
    [InlineData("p = Point(1, 2); p.x += 4; p.Move(1); assert (p.x, p.y) == (6, 2.0) and Point().x == 0")]
    [InlineData("p = Point(1, 2) + Point(3, 4) * 2; assert (p.x, p.y) == (7, 10.0) and (-p).x == -7")]
    [InlineData("p = Point(1, 2); Point.Reset(p); assert p.x == 0 and Point.origin.x == 0")]
    [InlineData("assert Point(1) < Point(2) and not Point(3) < Point(2) and Point(2) > Point(1)")]
    public void ScriptUsesNativeTypes(string script) =>
        Python.RunScript("import sample\nfrom sample import Door, Point\n" + script);

    /// <summary>
    /// Each row holds a script and the start of its expected message. In the last row D skips the
    /// native constructor, so there is no door behind the object yet, and using it must raise an
    /// error that names the missing call.
    /// </summary>
    [Theory]
    [InlineData("Door()", "TypeError: Door() takes (width: int) or (name: str), not ()")]
    [InlineData("del Door(1).width", "AttributeError: can't delete width")]
    [InlineData("Door(1).width = 'x'", "TypeError: width must be int, not str")]
    [InlineData("Door(1).area = 1", "AttributeError")]
    [InlineData("Door(1) + 'x'", "TypeError: unsupported operand type(s) for +")]
    [InlineData("Door(1)[None]", "TypeError: takes (index: int) or (key: str), not (NoneType)")]
    [InlineData("hash(Door(1))", "TypeError: unhashable type")]
    [InlineData("Door.Self(5)", "TypeError")]
    [InlineData("sample.Key()", "TypeError: cannot create 'Key' instances")]
    [InlineData("sample.Gate(2, lock=1)", "TypeError: Gate() got an unexpected keyword argument 'lock'")]
    [InlineData("Point(1).Move('x')", "TypeError: Point.Move got str")]
    [InlineData(
        "class D(Door):\n def __init__(self): pass\nD().Self()",
        "TypeError: D.__init__() must be called when overriding __init__"
    )]
    public void InvalidUseRaisesError(string script, string error)
    {
        PyError exception = Assert.Throws<Interpreter.Binding.PyError>(() =>
            Python.RunScript("import sample\nfrom sample import Door, Point\n" + script)
        );
        // Comparing the start lets a row name just the exception type where the rest of the text
        // does not matter.
        Assert.StartsWith(error, exception.Message);
    }

    /// <summary>
    /// Oak passes on the width alone, so the extra argument rings must not disturb the creation of
    /// the native object. Its Open replaces the native one for scripts, while Self must still
    /// return the same Python object. Setting rings, anything and mark shows that instances of
    /// derived classes accept new attributes; oak.anything also makes the object refer to itself. A
    /// Spot works as an operand of the native +, where 3 + 1 gives 4.
    /// </summary>
    [Fact]
    public void ScriptsDeriveFromNativeTypes() =>
        Python.RunScript(
            """
            from sample import Door, Gate, Point
            class Oak(Gate):
                def __init__(self, width, rings):
                    super().__init__(width)
                    self.rings = rings
                def Open(self):
                    return 'creak'
            oak = Oak(4, rings=99)
            assert oak.rings == 99 and oak.width == 4 and oak.Open() == 'creak' and oak.Self() is oak
            oak.anything = oak
            class Spot(Point):
                def __repr__(self): return f'spot {self.x}'
            spot = Spot(3)
            spot.mark = 1
            assert repr(spot) == 'spot 3' and (spot + Point(1)).x == 4
            """
        );

    /// <summary>
    /// Assigning self.name goes through Slot into the record's dictionary, so hero.name and
    /// hero['name'] read the same entry. Read on the class, Hero.name gives the Slot itself. Hero
    /// does not call the native constructor, so the record must exist before __init__ runs.
    /// RecordMeta adds each new class name to a static list, which is why the script looks at the
    /// last entry. Deleting both entries makes the hero false through __bool__, as a new Record is.
    /// </summary>
    [Fact]
    public void MetaclassesDescriptorsAndMappingsWork() =>
        Python.RunScript(
            """
            from sample import Record, RecordMeta, Slot
            class Hero(Record):
                name = Slot('name')
                def __init__(self, name):    # need not call the native one
                    self.name = name
            assert type(Hero) is type(Record) is RecordMeta and isinstance(Hero('x'), Record)
            assert Hero.made()[-1] == 'Hero' and Record.__name__ == 'Record' and Record.__module__ == 'sample'
            hero = Hero('ann')
            assert hero.name == 'ann' == hero['name'] and type(Hero.name) is Slot
            hero['age'] = 7
            assert list(hero) == ['name', 'age'] and hero
            del hero['age'], hero['name']
            assert not hero and not Record(1, 2, any='thing')
            """
        );
}
