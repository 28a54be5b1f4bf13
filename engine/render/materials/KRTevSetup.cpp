/*
 * Turns a list of stages into GX combiner calls, the first as stage 0. The renderer is told a
 * program's number and not its stages, so two different lists must not share one KRTevSetup.
 */
#include "engine/render/materials/KRTevSetup.h"

#include "engine/render/KRRenderer.h"

void SetTevProgram(KRTevSetup setup, std::initializer_list<KRTevStage> stages)
{
	if (!gKRRenderer->SetTevState(setup))
		return;

	gKRRenderer->SetNumTevStages(uint8_t(stages.size()));
	uint32_t i = 0;
	for (const KRTevStage &stage : stages)
	{
		GXSetTevKColorSel(i, stage.konstant);
		GXSetTevKAlphaSel(i, stage.konstant);
		GXSetTevOrder(i, stage.coordinate, stage.map, stage.channel);
		GXSetTevColorIn(i, stage.color[0], stage.color[1], stage.color[2], stage.color[3]);
		GXSetTevAlphaIn(i, stage.alpha[0], stage.alpha[1], stage.alpha[2], stage.alpha[3]);
		if (stage.result == GXTevPrevious)
			gKRRenderer->SetTevColorOpStandard(i);
		else
			gKRRenderer->SetTevColorOpUnique(i, GXTevAdd, GXTevTimes1, true, stage.result);
		// Alpha has a scale of its own, so a stage can be standard in its colour and still need
		// the unique operation here.
		if (stage.result == GXTevPrevious && stage.alphaScale == GXTevTimes1)
			gKRRenderer->SetTevAlphaOpStandard(i);
		else
			gKRRenderer->SetTevAlphaOpUnique(i, GXTevAdd, stage.alphaScale, true, stage.result);
		++i;
	}
}
