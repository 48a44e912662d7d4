#include <pdf/AppearanceWriting.h>

#include <pdf/NotBuiltYet.h>

void RuduExtensions::write(rudu::ElementWriter&, rudu::PDFDoc&, const IVectorElement2D&)
{
    notBuiltYet();
}
