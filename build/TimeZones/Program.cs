using System.IO.Compression;
using NodaTime;

// Packs the time-zone rules that NodaTime brings into the archive that the client unpacks for its scripts: tzdata/tzdb.nzd.
// The host sets the folder with chrono.set_tzdb_location, so that newer rules can take their place without a new program.
const string Rules = "NodaTime.TimeZones.Tzdb.nzd";

using Stream rules =
    typeof(DateTimeZone).Assembly.GetManifestResourceStream(Rules)
    ?? throw new InvalidOperationException($"This version of NodaTime has no resource {Rules}.");
File.Delete(args[0]);
using ZipArchive archive = ZipFile.Open(args[0], ZipArchiveMode.Create);
using Stream entry = archive.CreateEntry("tzdata/tzdb.nzd").Open();
rules.CopyTo(entry);
