/*
 * Checks which members JsonUtility writes and in which order, and what reading does with missing,
 * unknown, null and invalid values. Record gathers the cases: inherited fields, nested types,
 * members that must be skipped, and callbacks that turn a dictionary into a list of keys and back.
 */
using System.Text.Json;
using System.Text.Json.Nodes;
using System.Text.Json.Serialization;
using Engine;

namespace EngineTests.Files;

public class JsonUtilityTests
{
    public enum Region
    {
        Near = 1,
        Far = 2,
    }

    public class Base
    {
        /// <summary>
        /// This is 2^53 + 1, which a double cannot represent, so a detour through floating point
        /// would change the last digit.
        /// </summary>
        public long size = 9007199254740993;
        public string? title;
    }

    public class Item
    {
        public int a;
        public string? b;
    }

    public struct Pair
    {
        public int first;
        public List<string>? names;
    }

    public class Record : Base, IJsonOnSerializing, IJsonOnDeserialized
    {
        public string name = "it";
        public Region region = Region.Far;
        public float speed = 0.1f;
        public bool on = true;
        public List<Item>? items;
        public int[]? numbers;
        public Pair pair;
        public Item? none;
        public JsonNode? any = new JsonObject { ["x"] = 1 };
        public List<int> keys = [];
        /// <summary>
        /// Is not written itself. OnSerializing copies its keys to the field keys, and
        /// OnDeserialized rebuilds it from them.
        /// </summary>
        public Dictionary<int, string> table = [];
        public Action? handler = () => { };

        /// <summary>
        /// From here on, no member may appear in the JSON: a field marked as not serialized, a
        /// read-only field, a property and a private field.
        /// </summary>
        [NonSerialized]
        public int scratch = 5;
        public readonly int fixedNumber = 3;
        public int Property { get; set; } = 4;
        int hidden = 6;

        public void OnSerializing() => keys = [.. table.Keys];

        /// <summary>
        /// Appends hidden to each key, so key 2 gives "26", which shows that the callback ran after
        /// keys was read.
        /// </summary>
        public void OnDeserialized() => table = keys.ToDictionary(key => key, key => $"{key}{hidden}");
    }

    [Fact]
    public void WritesPublicFieldsInOrder()
    {
        var record = new Record
        {
            name = "Zoë \"x\" 名",
            items = [new() { a = 1 }],
            table = { [7] = "seven" },
        };
        // Fields of the base class come first. Null strings become "" and null lists [], also
        // inside nested values, but a null Item stays null. The enum is written as its number.
        Assert.Equal(
            """{"size":9007199254740993,"title":"","name":"Zoë \"x\" 名","region":2,"speed":0.1,"on":true"""
                + ""","items":[{"a":1,"b":""}],"numbers":[],"pair":{"first":0,"names":[]},"none":null,"any":{"x":1},"keys":[7]}""",
            JsonUtility.ToJson(record)
        );
    }

    [Fact]
    public void MissingFieldsKeepTheirValues()
    {
        // The unknown field is skipped, a null name keeps "it", and the absent speed keeps 0.1.
        // The number 2.50 keeps its trailing zero in the JsonNode.
        Record record = JsonUtility.FromJson<Record>(
            """{"unknown":{"x":[1]},"size":-5,"region":1,"name":null,"pair":{"first":2},"keys":[1,2],"none":{"a":3},"any":[2.50,"y"]}"""
        );
        Assert.Equal(
            (-5, Region.Near, "it", 0.1f, 2),
            (record.size, record.region, record.name, record.speed, record.pair.first)
        );
        Assert.Equal(3, record.none!.a);
        Assert.Equal("""[2.50,"y"]""", record.any!.ToJsonString());
        Assert.Equal("26", record.table[2]);
        Assert.Equal(5, JsonUtility.FromJson<Pair>("""{"first":5}""").first);
    }

    /// <summary>
    /// Empty text, a null document, truncated JSON, a wrong value type and an array in place of an
    /// object all have to surface as the same exception type.
    /// </summary>
    [Theory]
    [InlineData("")]
    [InlineData("null")]
    [InlineData("{\"size\":")]
    [InlineData("{\"size\":\"many\"}")]
    [InlineData("[]")]
    public void InvalidJsonThrowsException(string text)
    {
        JsonException error = Assert.Throws<JsonException>(() => JsonUtility.FromJson<Record>(text));
        Assert.NotEmpty(error.Message);
    }
}
