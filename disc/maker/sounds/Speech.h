#pragma once

class DiscWriter;
class SoundBank;

void AddSpeech(SoundBank &bank, DiscWriter &disc); // all of disc/sounds/lines.txt
