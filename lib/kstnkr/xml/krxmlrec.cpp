/*
 * Gives the optional steps of reading and writing an element bodies that only throw, so a class
 * must override those its elements reach.
 */
#include "kstnkr/xml/krxmlrec.h"

#include "kstnkr/records/filelayer.h"

namespace Zuv {

std::unique_ptr<KRXMLRec> KRXMLRec::childElement(KSTNLoader&, const XMLR::Element&) {
    NotHere(L"KRXMLRec::childElement");
}
void KRXMLRec::characters(KSTNLoader&, std::wstring_view) { NotHere(L"KRXMLRec::characters"); }
void KRXMLRec::endElement(KSTNLoader&) { NotHere(L"KRXMLRec::endElement"); }
void KRXMLRec::xmlDetails(XMLWriter&) const { NotHere(L"KRXMLRec::xmlDetails"); }

}  // namespace Zuv
