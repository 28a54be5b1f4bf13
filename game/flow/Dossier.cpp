#include "game/flow/Dossier.h"

Dossier *gDossier = nullptr;

Dossier::Dossier()
{
	gDossier = this;
}

Dossier::~Dossier()
{
	gDossier = nullptr;
}
