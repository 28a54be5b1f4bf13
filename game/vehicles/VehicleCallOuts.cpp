/*
 * Looks up the squad's lines for a vehicle in a fixed table by the name of its kind. A kind that
 * is not listed gets an entry full of nulls, so a caller must check a line before using it.
 */
#include "game/vehicles/VehicleCallOuts.h"

#include "game/vehicles/GroundVehicleNode.h"

#include <algorithm>
#include <string_view>

const VehicleCallOuts &VehicleCallOuts::For(const GroundVehicleNode &vehicle)
{
	static constexpr VehicleCallOuts SILENCE;
	static constexpr VehicleCallOuts KINDS[] = {
	    {"BMP", "warning_BMP", "sbmp", "firebmp", "bmpengage", "bmppinned", "bmpeliminated"},
	    {"BRDM", "warning_BRDM", "sbrd", "firebrdm", "brdmengage", "brdmpinned", "brdmeliminated"},
	    {"MGNest", "warning_mgnest", "smgu", "firemgnest", "mgnestengage", "mgnestpinned", "mgnesteliminated"},
	    {"Technical", "warning_technical", "stec", "firetech", "technicalengage", "technicalpinned",
	     "technicaleliminated"},
	};
	// The string_view makes find compare text, not pointers.
	const auto *found = std::ranges::find(KINDS, std::string_view(vehicle.GetKindName()), &VehicleCallOuts::kind);
	return found != std::end(KINDS) ? *found : SILENCE;
}
