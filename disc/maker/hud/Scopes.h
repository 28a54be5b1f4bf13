#pragma once

class DiscWriter;

void MakeScopes(DiscWriter &disc); // the pictures that lie over a zoomed view, and over night vision
