#pragma once

#include "toolkit/modaldialog.h"
#include "toolkit/textcontrol.h"
#include "zuvvumo/material.h"

class VumoDocument;

// Asks where a click on a material leads in a panorama's movie: to a web address, or a file.
class CDlgMatHotLink final : public ModalDialog {
public:
    static constexpr int controlIds[] = {1, 2};  // of its interface file

    CDlgMatHotLink(const MaterialLink& link, const VumoDocument& of);
    const MaterialLink& link() const { return edited; }  // the new one, when the user has agreed

private:
    Platform::View firstField() override { return target.control(); }
    bool accept() override;
    Platform::Status handleEvent(Platform::HandlerCall& call, const Platform::Event& event) override;
    void browse();
    void show(const MaterialLink& link);

    const VumoDocument& document;
    TextControl target, label;
    MaterialLink edited;  // as it was last shown: a file is one only as long as nobody types over its path
};

bool RunMaterialHotspotLink(MaterialLink& link, const VumoDocument& document);  // true when the user agrees
