#include <algorithm>
#include <iterator>

#include "physics/simulation/Simulation.h"

namespace Torvane::Physics {

void Simulation::emit(SimEvent event) {
    event.Session = _engineSession;
    event.SimTime = _fixedPhysics.SimTime;
    // Of these only the latest one matters.
    if (event.Type == SimEventType::StarterRpm || event.Type == SimEventType::Challenge)
        if (const auto old = std::ranges::find(_events, event.Type, &SimEvent::Type); old != _events.end()) _events.erase(old);
    _events.push_back(std::move(event));
}

void Simulation::emitControls(std::optional<double> throttle, std::optional<bool> pressed) {
    emit({.Type = SimEventType::Controls, .Throttle = throttle, .Pressed = pressed});
}
void Simulation::emitChallenge() { emit({.Type = SimEventType::Challenge}); }
void Simulation::emitFailure(FailureTarget target, Text reason) {
    emit({.Type = SimEventType::Failure, .Reason = std::move(reason), .Target = target});
}
void Simulation::emitCloseEngine(double delayMs, Text reason) {
    emit({.Type = SimEventType::CloseEngine, .Reason = std::move(reason), .DelayMs = delayMs});
}
void Simulation::setPresetStatus(Text message) { emit({.Type = SimEventType::Status, .Message = std::move(message)}); }
void Simulation::burst(Text kind, double volume, std::optional<AfterfireBurstModel> model) {
    emit({.Type = SimEventType::Burst, .BurstKind = std::move(kind), .Volume = volume, .Model = std::move(model)});
}

std::size_t Simulation::DrainEvents(std::vector<SimEvent>& output) {
    const std::size_t count = _events.size();
    std::ranges::move(_events, std::back_inserter(output));
    _events.clear();
    return count;
}

}  // namespace Torvane::Physics
