using System.IO.Compression;
using NodaTime;

// Packs the time-zone rules of NodaTime into an archive, which the client unpacks for its scripts: tzdata/tzdb.nzd. The host
// sets the directory with chrono.set_tzdb_location, so the rules can be updated without a new version of the client.
const string Rules = "NodaTime.TimeZones.Tzdb.nzd";

using Stream rules =
    typeof(DateTimeZone).Assembly.GetManifestResourceStream(Rules)
    ?? throw new InvalidOperationException($"This version of NodaTime has no resource {Rules}.");
File.Delete(args[0]);
using ZipArchive archive = ZipFile.Open(args[0], ZipArchiveMode.Create);
using Stream entry = archive.CreateEntry("tzdata/tzdb.nzd").Open();
rules.CopyTo(entry);
