// Creates the obstacle courses in this directory with Recast, and finds paths on them with Detour. To recreate the files:
//
//     apt install g++ librecast-dev
//     g++ -O1 -I/usr/include/recastnavigation courses.cpp -lRecast -lDetour -o /tmp/courses && /tmp/courses .
//
// For each course, the program writes NAME.tiles, a set of tiles in the format of the game's maps, and NAME.json, the results
// of Detour.

#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <random>
#include <string>
#include <vector>

#include "DetourNavMesh.h"
#include "DetourNavMeshBuilder.h"
#include "DetourNavMeshQuery.h"
#include "Recast.h"

const unsigned short Walk = 1, Swim = 2, Jump = 8;
const unsigned char Water = 2;

struct Course {
    const char* name;
    float size, tileSize;
    std::vector<float> vertices;
    std::vector<int> triangles;
    std::vector<float> water;  // boxes: min, max
    std::vector<float> jumps;  // from, to

    int vertex(float x, float y, float z) {
        vertices.insert(vertices.end(), {x, y, z});
        return vertices.size() / 3 - 1;
    }

    void quad(int a, int b, int c, int d) { triangles.insert(triangles.end(), {a, b, c, a, c, d}); }

    // Adds a rectangle of terrain, whose height is a function of the position.
    void ground(float x0, float z0, float x1, float z1, int steps, std::function<float(float, float)> height) {
        int first = vertices.size() / 3;
        for (int i = 0; i <= steps; i++)
            for (int k = 0; k <= steps; k++) {
                float x = x0 + (x1 - x0) * i / steps, z = z0 + (z1 - z0) * k / steps;
                vertex(x, height(x, z), z);
            }
        for (int i = 0; i < steps; i++)
            for (int k = 0; k < steps; k++) {
                int a = first + i * (steps + 1) + k;
                quad(a, a + 1, a + steps + 2, a + steps + 1);
            }
    }

    void box(float x0, float z0, float x1, float z1, float y0, float y1) {
        int v = vertex(x0, y1, z0);
        vertex(x0, y1, z1), vertex(x1, y1, z1), vertex(x1, y1, z0);
        vertex(x0, y0, z0), vertex(x0, y0, z1), vertex(x1, y0, z1), vertex(x1, y0, z0);
        quad(v, v + 1, v + 2, v + 3);
        for (int i = 0; i < 4; i++)
            quad(v + i, v + 4 + i, v + 4 + (i + 1) % 4, v + (i + 1) % 4);
    }
};

// Returns a tile in the format of dtCreateNavMeshData, or an empty vector if the tile has no terrain.
std::vector<unsigned char> buildTile(const Course& course, int tx, int tz) {
    rcContext context(false);
    rcConfig config = {};
    config.cs = 0.3f, config.ch = 0.2f;
    config.walkableSlopeAngle = 45;
    config.walkableHeight = 10, config.walkableClimb = 4, config.walkableRadius = 2;
    config.maxEdgeLen = 40, config.maxSimplificationError = 1.3f;
    config.minRegionArea = 64, config.mergeRegionArea = 400;
    config.maxVertsPerPoly = 6;
    config.detailSampleDist = 1.8f, config.detailSampleMaxError = 0.2f;
    config.tileSize = (int)(course.tileSize / config.cs);
    config.borderSize = config.walkableRadius + 3;
    config.width = config.height = config.tileSize + config.borderSize * 2;
    float border = config.borderSize * config.cs;
    float min[3] = {tx * course.tileSize - border, -5, tz * course.tileSize - border};
    float max[3] = {(tx + 1) * course.tileSize + border, 15, (tz + 1) * course.tileSize + border};

    rcHeightfield& solid = *rcAllocHeightfield();
    rcCreateHeightfield(&context, solid, config.width, config.height, min, max, config.cs, config.ch);
    int count = course.triangles.size() / 3, corners = course.vertices.size() / 3;
    std::vector<unsigned char> areas(count);
    rcMarkWalkableTriangles(&context, config.walkableSlopeAngle, course.vertices.data(), corners, course.triangles.data(), count,
        areas.data());
    rcRasterizeTriangles(&context, course.vertices.data(), corners, course.triangles.data(), areas.data(), count, solid,
        config.walkableClimb);
    rcFilterLowHangingWalkableObstacles(&context, config.walkableClimb, solid);
    rcFilterLedgeSpans(&context, config.walkableHeight, config.walkableClimb, solid);
    rcFilterWalkableLowHeightSpans(&context, config.walkableHeight, solid);

    rcCompactHeightfield& open = *rcAllocCompactHeightfield();
    rcBuildCompactHeightfield(&context, config.walkableHeight, config.walkableClimb, solid, open);
    rcErodeWalkableArea(&context, config.walkableRadius, open);
    for (size_t i = 0; i < course.water.size(); i += 6)
        rcMarkBoxArea(&context, &course.water[i], &course.water[i + 3], Water, open);
    rcBuildDistanceField(&context, open);
    rcBuildRegions(&context, open, config.borderSize, config.minRegionArea, config.mergeRegionArea);
    rcContourSet& contours = *rcAllocContourSet();
    rcBuildContours(&context, open, config.maxSimplificationError, config.maxEdgeLen, contours);
    rcPolyMesh& mesh = *rcAllocPolyMesh();
    rcBuildPolyMesh(&context, contours, config.maxVertsPerPoly, mesh);
    rcPolyMeshDetail& detail = *rcAllocPolyMeshDetail();
    rcBuildPolyMeshDetail(&context, mesh, open, config.detailSampleDist, config.detailSampleMaxError, detail);
    for (int i = 0; i < mesh.npolys; i++)
        mesh.flags[i] = mesh.areas[i] == Water ? Swim : Walk;

    int jumps = course.jumps.size() / 6;
    std::vector<float> radii(jumps, 0.6f);
    std::vector<unsigned char> ways(jumps, DT_OFFMESH_CON_BIDIR), jumpAreas(jumps, 5);
    std::vector<unsigned short> jumpFlags(jumps, Jump);
    std::vector<unsigned int> ids(jumps, 1000);
    dtNavMeshCreateParams params = {};
    params.verts = mesh.verts, params.vertCount = mesh.nverts;
    params.polys = mesh.polys, params.polyAreas = mesh.areas, params.polyFlags = mesh.flags;
    params.polyCount = mesh.npolys, params.nvp = mesh.nvp;
    params.detailMeshes = detail.meshes, params.detailVerts = detail.verts, params.detailVertsCount = detail.nverts;
    params.detailTris = detail.tris, params.detailTriCount = detail.ntris;
    params.offMeshConVerts = course.jumps.data(), params.offMeshConRad = radii.data(), params.offMeshConDir = ways.data();
    params.offMeshConAreas = jumpAreas.data(), params.offMeshConFlags = jumpFlags.data(), params.offMeshConUserID = ids.data();
    params.offMeshConCount = jumps;
    params.walkableHeight = config.walkableHeight * config.ch;
    params.walkableRadius = config.walkableRadius * config.cs;
    params.walkableClimb = config.walkableClimb * config.ch;
    params.tileX = tx, params.tileY = tz;
    rcVcopy(params.bmin, mesh.bmin), rcVcopy(params.bmax, mesh.bmax);
    params.cs = config.cs, params.ch = config.ch;
    params.buildBvTree = true;
    unsigned char* data = nullptr;
    int size = 0;
    if (mesh.npolys == 0 || !dtCreateNavMeshData(&params, &data, &size))
        return {};
    return {data, data + size};
}

void print(FILE* file, const char* name, const float* p, const char* end) {
    fprintf(file, "\"%s\": [%.9g, %.9g, %.9g]%s", name, p[0], p[1], p[2], end);
}

// Writes paths between random positions, and a short move from the start of each path.
void ask(const Course& course, const dtNavMesh& mesh, FILE* file) {
    dtNavMeshQuery& query = *dtAllocNavMeshQuery();
    query.init(&mesh, 512);
    std::mt19937 random(7);
    auto within = [&](float low, float high) { return low + (high - low) * (random() % 100000) / 100000; };
    const float reach[3] = {10, 10, 10};
    fprintf(file, "[\n");
    for (int i = 0; i < 80; i++) {
        dtQueryFilter filter;
        filter.setIncludeFlags(i % 3 == 0 ? Walk : i % 3 == 1 ? Walk | Jump : Walk | Swim | Jump);
        float from[3] = {within(0, course.size), within(0, 8), within(0, course.size)};
        float to[3] = {within(0, course.size), within(0, 8), within(0, course.size)};
        dtPolyRef first = 0, last = 0, corridor[256], visited[16];
        float start[3], end[3], way[256 * 3], moved[3], target[3], height = 0;
        query.findNearestPoly(from, reach, &filter, &first, start);
        query.findNearestPoly(to, reach, &filter, &last, end);
        if (!first || !last)
            continue;
        int polygons = 0, points = 0, steps = 0;
        dtStatus status = query.findPath(first, last, start, end, &filter, corridor, &polygons, 256);
        query.findStraightPath(start, end, corridor, polygons, way, nullptr, nullptr, &points, 256);
        target[0] = start[0] + within(-3, 3), target[1] = start[1], target[2] = start[2] + within(-3, 3);
        query.moveAlongSurface(first, start, target, &filter, moved, visited, &steps, 16);
        bool over = dtStatusSucceed(query.getPolyHeight(visited[steps - 1], moved, &height));
        fprintf(file, "%s  {\"include\": %d, ", i ? ",\n" : "", filter.getIncludeFlags());
        print(file, "from", from, ", "), print(file, "to", to, ", ");
        print(file, "start", start, ", "), print(file, "end", end, ",\n   ");
        fprintf(file, "\"partial\": %s, \"polygons\": %d, \"way\": [", dtStatusDetail(status, DT_PARTIAL_RESULT) ? "true" : "false",
            polygons);
        for (int k = 0; k < points; k++)
            fprintf(file, "%s[%.9g, %.9g, %.9g]", k ? ", " : "", way[k * 3], way[k * 3 + 1], way[k * 3 + 2]);
        fprintf(file, "],\n   ");
        print(file, "target", target, ", "), print(file, "moved", moved, "");
        if (over)
            fprintf(file, ", \"height\": %.9g", height);
        fprintf(file, "}");
    }
    fprintf(file, "\n]\n");
}

void write(const Course& course, const std::string& folder) {
    int side = (int)std::ceil(course.size / course.tileSize);
    dtNavMeshParams params = {};
    params.tileWidth = params.tileHeight = course.tileSize;
    params.maxTiles = 64, params.maxPolys = 1 << 14;
    dtNavMesh& mesh = *dtAllocNavMesh();
    mesh.init(&params);
    std::string tiles;
    int count = 0;
    for (int x = 0; x < side; x++)
        for (int z = 0; z < side; z++) {
            std::vector<unsigned char> data = buildTile(course, x, z);
            if (data.empty())
                continue;
            unsigned char* own = (unsigned char*)dtAlloc(data.size(), DT_ALLOC_PERM);
            memcpy(own, data.data(), data.size());
            dtTileRef ref = 0;
            if (dtStatusFailed(mesh.addTile(own, data.size(), DT_TILE_FREE_DATA, 0, &ref)))
                fprintf(stderr, "%s: tile %d %d does not fit\n", course.name, x, z);
            int size = data.size();
            tiles.append((char*)&ref, 4).append((char*)&size, 4).append((char*)data.data(), size);
            count++;
        }
    int header[3] = {0x4d534554, 1, count};
    FILE* file = fopen((folder + "/" + course.name + ".tiles").c_str(), "wb");
    fwrite(header, sizeof header, 1, file);
    fwrite(&params, sizeof params, 1, file);
    fwrite(tiles.data(), tiles.size(), 1, file);
    fclose(file);
    file = fopen((folder + "/" + course.name + ".json").c_str(), "w");
    ask(course, mesh, file);
    fclose(file);
}

int main(int, char** arguments) {
    auto flat = [](float, float) { return 0.0f; };
    std::mt19937 random(3);

    Course blocks = {"blocks", 36, 36};
    blocks.ground(0, 0, 36, 36, 1, flat);
    for (int i = 0; i < 25; i++) {
        float x = random() % 33, z = random() % 33;
        blocks.box(x, z, x + 1 + random() % 5, z + 1 + random() % 5, 0, 3);
    }
    write(blocks, arguments[1]);

    Course hills = {"hills", 48, 12};
    hills.ground(0, 0, 48, 48, 48, [](float x, float z) { return 2 * std::sin(x / 5) * std::cos(z / 7) + 2; });
    for (int i = 0; i < 12; i++) {
        float x = random() % 42, z = random() % 42;
        hills.box(x, z, x + 1 + random() % 8, z + 1 + random() % 3, -1, 8);
    }
    write(hills, arguments[1]);

    // A plain with a river and a ditch, and a bridge over both with ramps.
    Course floors = {"floors", 36, 18};
    floors.ground(0, 0, 16, 36, 4, flat);
    floors.ground(20, 0, 36, 36, 4, flat);
    floors.water = {6, -1, 0, 10, 1, 36};
    floors.jumps = {15, 0, 30, 21, 0, 30, 15, 0, 5, 21, 0, 8};
    floors.ground(2, 10, 8, 14, 6, [](float x, float) { return (x - 2) * 2 / 3; });
    floors.box(8, 10, 28, 14, 3.8f, 4);
    floors.ground(28, 10, 34, 14, 6, [](float x, float) { return (34 - x) * 2 / 3; });
    write(floors, arguments[1]);
}
