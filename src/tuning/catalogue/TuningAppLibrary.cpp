#include "tuning/catalogue/TuningAppLibrary.h"

#include "physics/values/Js.h"

namespace Torvane::Tuning::TuningAppLibrary {

// clang-format off
const std::map<std::string_view, Spec>& Specs() {
    static const std::map<std::string_view, Spec> specs{
        // id                                    Aspiration Code      Cc    Nm    NmRpm NmRpmTo PowerRpm Redline Compression EstimatedTorque
        {"toyota-gr-yaris-rs-2020",            {Na,        {},       0,    0,    4800, 5200,   6600,    0,      14}},
        {"toyota-corolla-4age-1991",           {Na,        {},       0,    162,  5200, 0,      0,       0,      10.5}},
        {"toyota-corolla-4afe-1991",           {Na,        {},       0,    147,  4800, 0,      0,       0,      9.5}},
        {"toyota-corolla-5afe-1991",           {Na,        {},       0,    135,  4800, 0,      0,       0,      9.8}},
        {"toyota-celica-3sge-1993",            {Na,        {},       0,    191,  4800, 0,      0,       0,      10.3}},
        {"toyota-celica-3sfe-1993",            {Na,        {},       0,    186,  4400, 0,      0,       0,      9.5}},
        {"toyota-aristo-2jzgte-1991",          {TwinTurbo, {},       0,    431,  3600, 0,      0,       0,      8.5}},
        {"toyota-aristo-2jzge-1991",           {Na,        {},       0,    284,  4800, 0,      0,       0,      10}},
        {"toyota-chaser-2jzge-1992",           {Na,        {},       0,    279,  4800, 0,      0,       0,      10}},
        {"toyota-chaser-1jzge-1992",           {Na,        {},       0,    235,  4800, 0,      0,       0,      10}},
        {"toyota-chaser-4sfe-1992",            {Na,        {},       0,    162,  4600, 0,      0,       0,      9.5}},
        {"toyota-century-v12-1997",            {Na,        {},       0,    481,  4000, 0,      0,       0,      10.5}},
        {"toyota-century-v8-1967",             {Na,        {},       0,    235,  3600, 0,      0,       0,      9.8}},
        {"toyota-celsior-1989",                {Na,        {},       0,    353,  4600, 0,      0,       0,      10}},
        {"toyota-celsior-1994",                {Na,        {},       0,    363,  4600, 0,      0,       0,      10.4}},
        {"toyota-supra-7m-1986",               {{},        {},       2954, 324,  4000, 0,      0,       0,      8.4}},
        {"toyota-hilux-2gd-2021",              {Turbo,     {},       0,    0,    0,    0,      0,       4400,   15.6}},
        {"toyota-hilux-1gd-at-2021",           {Turbo,     {},       0,    0,    0,    0,      0,       4400,   15.6}},
        {"toyota-hilux-1gd-mt-2021",           {Turbo,     {},       0,    0,    0,    0,      0,       4400,   15.6}},
        {"mazda-787b-1991",                    {Na,        {},       0,    0,    0,    0,      0,       9000,   10}},
        {"nissan-s20-1969",                    {Na,        {},       0,    0,    0,    0,      0,       7500,   9.5}},
        {"nissan-rb25de-1993",                 {Na,        {},       0,    0,    0,    0,      0,       0,      10}},
        {"nissan-l20-1970",                    {Na,        {},       0,    0,    0,    0,      0,       0,      9.5}},
        {"nissan-fj20-1984",                   {Turbo,     {},       0,    0,    0,    0,      0,       0,      8.5}},
        {"nissan-vq35-2002",                   {Na,        {},       0,    0,    0,    0,      0,       6600,   10.3}},
        {"bmw-m3-e92-2007",                    {Na,        "S65B40", 0,    0,    0,    0,      0,       8400,   12}},
        {"bmw-m5-touring-2007",                {Na,        "S85B50", 0,    0,    0,    0,      0,       8250,   12}},
        {"bmw-320igt-2018",                    {Turbo,     {},       0,    0,    0,    0,      0,       0,      11}},
        {"bmw-330igt-2018",                    {Turbo,     {},       0,    0,    0,    0,      0,       0,      10.2}},
        {"bmw-340igt-2018",                    {Turbo,     {},       0,    0,    0,    0,      0,       0,      11}},
        {"bmw-318dgt-2018",                    {Turbo,     {},       0,    0,    0,    0,      0,       5000,   16.5}},
        {"bmw-x5-40i-g05",                     {Turbo,     {},       0,    0,    0,    0,      0,       0,      11}},
        {"bmw-x5-m50i-g05",                    {TwinTurbo, {},       0,    0,    0,    0,      0,       0,      10.5}},
        {"bmw-r1300gs-2023",                   {Na,        {},       0,    0,    0,    0,      0,       9000,   13.3}},
        {"ferrari-f40-1987",                   {{},        "F120A",  0,    577,  4000, 0,      0,       7750,   7.7}},
        {"ferrari-f40-competizione-1989",      {TwinTurbo, {},       0,    700,  6000, 0,      0,       8500,   8,          true}},
        {"ferrari-f50-1995",                   {Na,        "F130B",  0,    0,    0,    0,      0,       8700,   11.3}},
        {"ferrari-458-challenge-2010",         {Na,        {},       0,    540,  6000, 0,      0,       9000,   12.5}},
        {"ferrari-812-2017",                   {Na,        {},       0,    0,    0,    0,      0,       8900,   13.6}},
        {"amg-c63-2007",                       {{},        "M156",   6208, 0,    0,    0,      0,       7200,   11.3}},
        {"bugatti-chiron-pur-sport-2020",      {QuadTurbo, {},       7993, 1600, 2000, 6000,   0,       6900,   9}},
        {"bugatti-chiron-super-sport-2022",    {QuadTurbo, {},       7993, 1600, 2250, 7000,   7050,    7100,   9}},
        {"honda-s2000-1999",                   {Na,        {},       0,    0,    0,    0,      0,       9000,   11.7}},
        {"honda-civic-fd2-2007",               {Na,        {},       0,    0,    0,    0,      0,       8400,   11.7}},
        {"ducati-panigale-v4-2025",            {Na,        {},       0,    0,    0,    0,      0,       14500,  14}},
        {"yamaha-mt09-2024",                   {Na,        {},       0,    0,    0,    0,      0,       0,      11.5}},
        {"cummins-pickup-2025",                {{},        {},       6690, 0,    1800, 0,      2800,    3200,   16.2}},
        {"cummins-chassis-cab-2025",           {{},        {},       6690, 0,    1800, 0,      2800,    3200,   16.2}},
        {"ford-mustang-gt-2025",               {{},        {},       5038, 0,    4900, 0,      7150,    7500,   12}},
        {"ford-mustang-dark-horse-2025",       {{},        {},       5038, 0,    4900, 0,      7250,    7500,   12}},
        {"ford-gt350-2016",                    {{},        {},       5163, 0,    4750, 0,      7500,    8250,   12}},
        {"dodge-challenger-57-2018",           {{},        {},       5654, 0,    4300, 0,      5150,    5800,   10.5}},
        {"dodge-challenger-64-2018",           {{},        {},       6417, 0,    4100, 0,      6100,    6400,   10.9}},
        {"dodge-challenger-pentastar-2018",    {{},        {},       3604, 0,    4800, 0,      6350,    6600,   10.2}},
        {"subaru-brz-2022",                    {{},        {},       2387, 0,    0,    0,      0,       7500,   12.5}},
        {"subaru-wrx-2021",                    {{},        {},       1998, 0,    0,    0,      0,       6700,   10.6}},
        {"subaru-wrx-sti-2021",                {{},        {},       2457, 0,    0,    0,      0,       6700,   8.2}},
        {"lamborghini-huracan-tecnica-2024",   {Na,        {},       0,    0,    0,    0,      0,       8500,   12.7}},
        {"lamborghini-aventador-ultimae-2021", {Na,        {},       0,    0,    0,    0,      0,       0,      11.8}},
        {"chevrolet-corvette-lt6-2027",        {{},        {},       5463, 0,    0,    0,      0,       0,      12.5}},
    };
    return specs;
}

const std::map<std::string_view, TuningAppData::Car>& Cars() {
    static const std::vector<double> ToyotaC5Mt{3.166, 1.904, 1.31, 0.969, 0.815};
    static const std::vector<double> ToyotaA340{2.804, 1.531, 1, 0.705};
    static const std::vector<double> HondaS2000{3.133, 2.045, 1.481, 1.161, 0.97, 0.81};
    static const std::vector<double> Tr6060{2.97, 2.1, 1.46, 1, 0.74, 0.5};
    static const std::map<std::string_view, TuningAppData::Car> cars{
        // id                                    Bore    Stroke Mass  Final  Tyre  Drag  Traction Limiter TopSpeed Ratios, Gearbox
        {"toyota-gr-yaris-rs-2020",            {80.5,   97.6,  1130, 0,     2,    0.7,  0.98,    180,    180}},
        {"toyota-corolla-4age-1991",           {81,     77,    1070, 4.312, 1.83, 0.66, 0.92,    180,    180,
                                                ToyotaC5Mt, "AE101 5 速手动"}},
        {"toyota-corolla-4afe-1991",           {81,     77,    1050, 0,     1.83, 0.66, 0.9,     180,    180}},
        {"toyota-corolla-5afe-1991",           {78.7,   77,    1020, 0,     1.81, 0.66, 0.9,     180,    180}},
        {"toyota-celica-3sge-1993",            {86,     86,    1190, 4.176, 1.91, 0.62, 0.95,    180,    180,
                                                {3.285, 1.96, 1.322, 1.028, 0.82}, "ST202 5 速手动"}},
        {"toyota-celica-3sfe-1993",            {86,     86,    1150, 4.176, 1.91, 0.62, 0.92,    180,    180,
                                                {3.285, 1.96, 1.322, 1.028, 0.82}, "ST202 5 速手动"}},
        {"toyota-aristo-2jzgte-1991",          {86,     86,    1680, 3.769, 2.02, 0.7,  0.98,    180,    180,
                                                ToyotaA340, "A340E 4 速自动"}},
        {"toyota-aristo-2jzge-1991",           {86,     86,    1600, 0,     2.01, 0.7,  0.96,    180,    180}},
        {"toyota-chaser-2jzge-1992",           {86,     86,    1450, 0,     1.97, 0.68, 0.95,    180,    180}},
        {"toyota-chaser-1jzge-1992",           {86,     71.5,  1390, 0,     1.97, 0.68, 0.94,    180,    180}},
        {"toyota-chaser-4sfe-1992",            {82.5,   86,    1250, 0,     1.93, 0.68, 0.9,     180,    180}},
        {"toyota-century-v12-1997",            {81,     80.8,  1990, 0,     2.12, 0.8,  0.95,    180,    180}},
        {"toyota-century-v8-1967",             {78,     78,    1700, 0,     2.08, 0.95, 0.8,     0,      170}},
        {"toyota-celsior-1989",                {87.5,   82.5,  1700, 3.615, 2.03, 0.64, 0.95,    180,    180,
                                                {2.531, 1.531, 1, 0.705}, "A341E 4 速自动"}},
        {"toyota-celsior-1994",                {87.5,   82.5,  1650, 3.615, 2.08, 0.62, 0.95,    180,    180,
                                                {2.531, 1.531, 1, 0.705}, "A341E 4 速自动"}},
        {"toyota-supra-7m-1986",               {83,     91,    1520, 3.909, 1.98, 0.64, 0.98,    180,    180,
                                                ToyotaA340, "A340E 4 速自动"}},
        {"toyota-hilux-2gd-2021",              {92,     90,    2095, 3.909, 2.44, 1.1,  0.9,     0,      170,
                                                {3.6, 2.09, 1.488, 1, 0.687, 0.58}, "AC60F 6 速自动"}},
        {"toyota-hilux-1gd-at-2021",           {92,     103.6, 2150, 3.909, 2.44, 1.1,  0.9,     0,      175,
                                                {3.6, 2.09, 1.488, 1, 0.687, 0.58}, "AC60F 6 速自动"}},
        {"toyota-hilux-1gd-mt-2021",           {92,     103.6, 2140, 0,     2.44, 1.1,  0.9,     0,      175}},
        {"mazda-787b-1991",                    {0,      0,     830,  0,     2.1,  0.82, 1.45,    0,      338}},
        {"nissan-s20-1969",                    {82,     62.8,  1120, 4.444, 2,    0.8,  0.85,    0,      200,
                                                {2.957, 1.858, 1.311, 1, 0.852}, "PGC10 5 速手动"}},
        {"nissan-rb25de-1993",                 {86,     71.7,  1360, 0,     1.99, 0.68, 0.96,    180,    180}},
        {"nissan-l20-1970",                    {78,     69.7,  995,  3.9,   2,    0.74, 0.85,    0,      195,
                                                {2.957, 1.858, 1.311, 1, 0.852}, "S30 5 速手动"}},
        {"nissan-fj20-1984",                   {89,     80,    1250, 4.111, 1.97, 0.71, 0.92,    180,    180,
                                                {3.321, 1.902, 1.308, 1, 0.838}, "DR30 5 速手动"}},
        {"nissan-vq35-2002",                   {95.5,   81.4,  1440, 3.538, 2.13, 0.62, 1,       180,    180,
                                                {3.794, 2.324, 1.624, 1.271, 1, 0.794}, "Z33 6 速手动"}},
        {"bmw-m3-e92-2007",                    {92,     75.2,  1655, 3.846, 2.1,  0.68, 1.02,    250,    250,
                                                {4.055, 2.396, 1.582, 1.192, 1, 0.872}, "E92 6 速手动"}},
        {"bmw-m5-touring-2007",                {92,     75.2,  1955, 3.62,  2.07, 0.78, 1,       250,    250,
                                                {3.985, 2.652, 1.806, 1.392, 1.159, 1, 0.833}, "SMG III 7 速序列式"}},
        {"bmw-320igt-2018",                    {82,     94.6,  1615, 0,     2.13, 0.67, 0.96,    0,      226}},
        {"bmw-330igt-2018",                    {82,     94.6,  1625, 2.929, 2.13, 0.67, 0.97,    250,    250,
                                                {5, 3.2, 2.143, 1.72, 1.314, 1, 0.822, 0.64}, "8HP50 8 速自动"}},
        {"bmw-340igt-2018",                    {82,     94.6,  1690, 2.929, 2.14, 0.68, 0.98,    250,    250,
                                                {5, 3.2, 2.143, 1.72, 1.314, 1, 0.822, 0.64}, "8HP50 8 速自动"}},
        {"bmw-318dgt-2018",                    {84,     90,    1590, 0,     0,    0,    0,       0,      210}},
        {"bmw-x5-40i-g05",                     {82,     94.6,  2135, 0,     2.35, 0.95, 1,       0,      243}},
        {"bmw-x5-m50i-g05",                    {89,     88.3,  2310, 0,     2.37, 1.03, 1.02,    250,    250}},
        {"bmw-r1300gs-2023",                   {106.5,  73,    317,  0,     0,    0,    0,       0,      225}},
        {"ferrari-f40-1987",                   {82,     69.5,  1100, 0,     2.09, 0.63, 1,       0,      324}},
        {"ferrari-f40-competizione-1989",      {82,     69.5,  1050, 0,     2.09, 0.7,  1.3,     0,      367}},
        {"ferrari-f50-1995",                   {85,     69,    1230, 3.7,   2.07, 0.7,  1.05,    0,      325,
                                                {2.933, 2.157, 1.681, 1.36, 1.107, 0.903}, "F50 6 速手动"}},
        {"ferrari-458-challenge-2010",         {94,     81,    1250, 0,     2.2,  0.74, 1.35,    0,      325}},
        {"ferrari-812-2017",                   {94,     78,    1630}},
        {"amg-c63-2007",                       {102.2,  94.6,  1730, 2.82,  2,    0.7,  1,       250,    250,
                                                {4.377, 2.859, 1.921, 1.368, 1, 0.82, 0.728}, "SPEEDSHIFT 7 速自动"}},
        {"bugatti-chiron-pur-sport-2020",      {86,     86,    1945, 0,     0,    0,    0,       350,    350}},
        {"bugatti-chiron-super-sport-2022",    {86,     86,    1995, 0,     0,    0,    0,       440,    440}},
        {"honda-s2000-1999",                   {87,     84,    1240, 4.756, 1.95, 0.66, 1,       180,    180,
                                                HondaS2000, "AP1 6 速手动"}},
        {"honda-civic-fd2-2007",               {86,     86,    1270, 5.062, 2,    0.7,  1.02,    180,    180,
                                                {3.266, 2.13, 1.517, 1.147, 0.921, 0.738}, "FD2 6 速手动"}},
        {"ducati-panigale-v4-2025",            {81,     53.5,  271,  0,     0,    0,    0,       0,      299}},
        {"yamaha-mt09-2024",                   {78,     62.1,  273,  0,     0,    0,    0,       0,      225}},
        {"cummins-pickup-2025",                {107,    124,   3450, 0,     2.65, 1.5,  0.88,    0,      170}},
        {"cummins-chassis-cab-2025",           {107,    124,   3400, 0,     2.54, 1.8,  0.85}},
        {"ford-mustang-gt-2025",               {93,     92.7,  1736, 3.55,  2.16, 0.8,  1,       250,    250,
                                                {3.237, 2.104, 1.422, 1, 0.814, 0.622}, "MT82 6 速手动"}},
        {"ford-mustang-dark-horse-2025",       {93,     92.7,  1791, 3.73,  2.21, 0.84, 1.05,    0,      263,
                                                {3.25, 2.23, 1.61, 1.24, 1, 0.63}, "TR-3160 6 速手动"}},
        {"ford-gt350-2016",                    {94,     93,    1705, 3.73,  2.19, 0.83, 1.05,    0,      290,
                                                {3.25, 2.23, 1.61, 1.24, 1, 0.63}, "TR-3160 6 速手动"}},
        {"dodge-challenger-57-2018",           {99.5,   90.9,  1900, 3.9,   2.17, 0.86, 0.98,    0,      250,
                                                Tr6060, "TR-6060 6 速手动"}},
        {"dodge-challenger-64-2018",           {103.9,  94.6,  1917, 3.9,   2.29, 0.86, 1,       0,      293,
                                                Tr6060, "TR-6060 6 速手动"}},
        {"dodge-challenger-pentastar-2018",    {96,     83,    1750, 2.62,  2.25, 0.86, 0.96,    0,      209,
                                                {4.71, 3.14, 2.1, 1.67, 1.29, 1, 0.84, 0.67}, "845RE 8 速自动"}},
        {"subaru-brz-2022",                    {94,     86,    1277, 0,     0,    0,    0,       226,    226}},
        {"subaru-wrx-2021",                    {86,     86,    1494, 0,     0,    0,    0,       0,      233}},
        {"subaru-wrx-sti-2021",                {99.5,   79,    1540, 0,     0,    0,    0,       0,      255}},
        {"lamborghini-huracan-tecnica-2024",   {84.5,   92.8,  1379, 0,     0,    0,    0,       0,      325}},
        {"lamborghini-aventador-ultimae-2021", {95,     76.4,  1550, 0,     0,    0,    0,       0,      355}},
        {"chevrolet-corvette-lt6-2027",        {104.25, 80,    1560, 0,     0,    0,    1.12,    0,      314}},
    };
    return cars;
}
// clang-format on

namespace {

/// Whether the record has every figure that an engine needs.
bool IsComplete(const JsonValue& record) {
    if (!Js::Truthy(record, "displacement_cc") || !Js::Truthy(record, "layout") || !Js::Truthy(record, "aspiration"))
        return false;
    if (!Js::Truthy(record["torque"], "nm") || !Js::Truthy(record["power"], "value")) return false;
    return IsRotary(Js::Str(record["layout"]).value_or("")) || Js::NumberIsInteger(record["cylinders"]);
}

void CompleteRecord(const JsonValue& record, const Spec& spec) {
    const JsonValue filled = Js::Arr();
    if (spec.Aspiration && !Js::Truthy(record, "aspiration")) {
        record.Set("aspiration", *spec.Aspiration);
        filled.Add("aspiration");
    }
    if (spec.Cc > 0 && !Js::Truthy(record, "displacement_cc")) {
        record.Set("displacement_cc", spec.Cc);
        filled.Add("displacement_cc");
    }
    if (spec.Code && !Js::Truthy(record, "engine_code")) record.Set("engine_code", *spec.Code);
    if (!record["torque"].IsObject()) record.Set("torque", Js::Obj());
    const JsonValue torque = record["torque"];
    if (spec.Nm > 0 && !Js::Truthy(torque, "nm")) {
        torque.Set("nm", spec.Nm);
        filled.Add("torque");
        if (spec.EstimatedTorque) record.Set("app_estimated_fields", Js::StrArray({"torque"}));
    }
    if (spec.NmRpm > 0 && !Js::Truthy(torque, "rpm"))
        torque.Set("rpm", spec.NmRpmTo > 0 ? Js::NumArray({spec.NmRpm, spec.NmRpmTo}) : JsonValue(spec.NmRpm));
    const JsonValue power = record["power"];
    if (spec.PowerRpm > 0 && power.IsObject() && !Js::Truthy(power, "rpm")) power.Set("rpm", spec.PowerRpm);
    if (spec.Redline > 0 && !Js::Truthy(record, "redline_rpm") && !Js::Truthy(record, "maximum_reported_engine_speed"))
        record.Set("app_rev_limit_rpm", spec.Redline);
    if (IsComplete(record)) record.Set("core_spec_fields_complete", true).Set("app_completed_fields", filled);
}

}  // namespace

void Complete(const JsonValue& library) {
    for (const JsonValue& record : library["records"].Items()) {
        if (Js::Truthy(record, "core_spec_fields_complete")) continue;
        const auto spec = Specs().find(Js::ToStr(record["id"]));
        if (spec != Specs().end()) CompleteRecord(record, spec->second);
    }
}

double CompressionOf(std::string_view recordId) {
    const auto spec = Specs().find(recordId);
    return spec == Specs().end() ? 0 : spec->second.Compression;
}

int ExtraRotors(std::string_view layout) { return layout == "R3" ? 3 : layout == "R4" ? 4 : 0; }
bool IsRotary(std::string_view layout) { return layout == "R2" || ExtraRotors(layout) > 0; }

}  // namespace Torvane::Tuning::TuningAppLibrary
