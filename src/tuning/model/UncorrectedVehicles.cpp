#include "tuning/model/UncorrectedVehicles.h"

#include <map>
#include <vector>

#include "physics/values/Js.h"

namespace Torvane::Tuning {

using namespace Physics;

namespace {

struct Vehicle {
    std::vector<double> Ratios;
    double FinalDrive;
    double TireCircumferenceM;
    double MassKg;
    double MaxTorqueNm;
    double DragArea;  ///< m²
    double TractionCoeff;
    double SpeedLimiterKph;  ///< 0 is none
};
constexpr double Efficiency = 0.88;

const std::map<std::string_view, Vehicle>& Vehicles() {
    static const std::map<std::string_view, Vehicle> vehicles = {
        {"catalog-nissan-rb26-spa-1991", {{3.214, 1.925, 1.302, 1, 0.752}, 4.111, 2.1, 1260, 490, 0.78, 1.3, 0}},
        {"catalog-kawasaki-h2r-2026", {{3.188, 2.526, 2.045, 1.727, 1.524, 1.348}, 3.791, 2.048, 216, 165, 0.34, 1.12, 0}},
        {"catalog-bmw-r1300gs-2023", {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.048, 237, 149, 0.31, 1.13, 0}},
        {"catalog-ducati-panigale-v4-2025", {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.048, 191, 120.9, 0.31, 1.13, 0}},
        {"catalog-yamaha-mt09-2024", {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.048, 193, 93, 0.31, 1.13, 0}},
        {"catalog-gwm-gw4d20m-2024", {{5, 3.2, 2.143, 1.72, 1.313, 1, 0.823, 0.64}, 3.154, 2.435, 2100, 400, 1.2, 0.88, 0}},
        {"catalog-nissan-y61-td42t-1997",
         {{5, 3.2, 2.143, 1.72, 1.313, 1, 0.823, 0.64}, 3.154, 2.442, 2395, 330.5, 1.2, 0.88, 0}},
        {"catalog-toyota-ae92-4agze-1989",
         {{4.71, 3.14, 2.1, 1.67, 1.29, 1, 0.84, 0.67}, 2.62, 1.852, 1070, 205.9, 0.64, 0.92, 180}},
        {"catalog-honda-beat-pp1-e07a-1991",
         {{3.133, 2.045, 1.481, 1.161, 0.97, 0.81}, 4.756, 1.739, 760, 59.8, 0.56, 0.95, 135}},
        {"catalog-kawasaki-zx10r-zxt00je-2021",
         {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.013, 287, 115, 0.34, 1.13, 299}},
        {"catalog-honda-gl1800-sc79e-2018", {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 1.968, 459, 170, 0.65, 1.02, 0}},
        {"catalog-royal-enfield-classic350-j-2022",
         {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.04, 275, 27, 0.55, 0.95, 0}},
        {"catalog-honda-cg125-ohv-2025", {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.048, 193, 9.5, 0.55, 0.92, 0}},
        {"catalog-honda-rc213vs-2015", {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.013, 250, 102, 0.32, 1.15, 0}},
        {"catalog-bmw-k1600gt-166ea-2017", {{2.615, 2.058, 1.7, 1.476, 1.304, 1.208}, 4.075, 2.013, 414, 175, 0.6, 1.05, 0}},
    };
    return vehicles;
}

}  // namespace

JsonValue UncorrectedVehicle(std::string_view engine) {
    const auto found = Vehicles().find(engine);
    if (found == Vehicles().end()) return {};
    const Vehicle& vehicle = found->second;
    const JsonValue ratios = Js::NumArray({0});
    for (const double ratio : vehicle.Ratios) ratios.Add(ratio);
    return Js::Obj()
        .Set("ratios", ratios)
        .Set("finalDrive", vehicle.FinalDrive)
        .Set("tireCircumferenceM", vehicle.TireCircumferenceM)
        .Set("efficiency", Efficiency)
        .Set("massKg", vehicle.MassKg)
        .Set("dragArea", vehicle.DragArea)
        .Set("tractionCoeff", vehicle.TractionCoeff)
        .Set("maxTorqueNm", vehicle.MaxTorqueNm)
        .Set("speedLimiterKph", vehicle.SpeedLimiterKph > 0 ? JsonValue(vehicle.SpeedLimiterKph) : JsonValue::Null);
}

}  // namespace Torvane::Tuning
