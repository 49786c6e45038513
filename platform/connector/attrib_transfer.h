#pragma once

#include "platform/kernel/entities/entity.h"
#include "platform/kernel/entities/entity_class.h"
#include "platform/kernel/entities/named_attrib.h"
#include "platform/kernel/entities/colour_attrib.h"
#include "platform/framework/base/text.h"
#include "platform/framework/documents/identifier.h"
#include "platform/framework/documents/attribute_exporter.h"

#pragma GCC visibility push(default)

// Leads from a created entity to the object of the source system that it came from. api_find_named_attribute finds it;
// one entity may have several. Copies take the pointer along, files do not: there it restores as null.
ENTITY_CLASS(VORN_SOURCE_OBJECT_ATTRIB);
class VORN_SOURCE_OBJECT_ATTRIB : public entity_class<VORN_SOURCE_OBJECT_ATTRIB, ATTRIB_GEN_NAME> {
public:
    explicit VORN_SOURCE_OBJECT_ATTRIB(ENTITY* owner = nullptr, char const* name = nullptr, void* value = nullptr,
                                       split_action = 1, merge_action = 1, trans_action = 1, copy_action = 2);
    void* value() const;
    void  copy_common(ENTITY_LIST&, VORN_SOURCE_OBJECT_ATTRIB const* from, pointer_map*, int, SCAN_TYPE);
protected:
    bool  says_the_same(ATTRIB_GENERIC const& other) const override;
private:
    void* value_ = nullptr;
};

// Names, numbers, kinds and looks of kernel entities, and how they come over from a source entity.
//
// Each fact is a named generic attribute that survives transforms, copies and files; colours are ATTRIB_RGB. The result
// says whether a value was read or written. Getters leave the output alone when nothing is stored. Setters replace the
// value that a reader would find, and never add a second one. Null entities, null exporters and invalid identifiers are
// fine, and give false; so do kernel errors.
class Ko_AttribTransfer {
public:
    enum VORNTolmGroupType : int { LayerGroup = 0, LayerFilterGroup = 1, SelectionSetGroup = 2, CutFeatureGroup = 4, NoteGroup = 5 };

    // A group may be of several kinds. The three questions answer true for any entity that has a kind, with the flag
    // set to whether one of its kinds is theirs. Without a flag they answer that alone.
    static bool setGroupType(ENTITY* group, VORNTolmGroupType const& type);      // drops every earlier kind
    static bool addGroupType(ENTITY* group, VORNTolmGroupType const& type);      // keeps them
    static bool getGroupType(ENTITY* group, VORNTolmGroupType& type);            // the first kind
    static bool isLayer(ENTITY* entity, bool& flag);                 static bool isLayer(ENTITY* entity);
    static bool isLayerFilter(ENTITY* entity, bool& flag);           static bool isLayerFilter(ENTITY* entity);
    static bool isSelectionSet(ENTITY* entity, bool& flag);          static bool isSelectionSet(ENTITY* entity);
    static bool isQEBCollection(ENTITY* entity);                                 // own type is QEBCOLLECTION, no QEBGROUP

    static bool setLabel(ENTITY* entity, VORNString const& label);   static bool getLabel(ENTITY* entity, VORNString& label);
    static bool setID(ENTITY* entity, int id);                       static bool getID(ENTITY* entity, int& id);
    static bool getID(ENTITY* entity, VORNString& id);
    static bool setCurrent(ENTITY* entity, bool current);            static bool getCurrent(ENTITY* entity, bool& current);
    static bool setLayerFilterType(ENTITY* entity, int type);        static bool getLayerFilterType(ENTITY* entity, int& type);
    static bool setLayer(ENTITY* entity, int number);                static bool getLayer(ENTITY* entity, int& number);
    static bool setShow(ENTITY* entity, int const& visible);         static bool getShow(ENTITY* entity, int& visible);
    static bool setColor(ENTITY* entity, rgb_color const& color, bool first, bool second);       // neither flag is read
    static bool getColor(ENTITY* entity, rgb_color& color);
    static bool SetValue(ENTITY* note, VORNString const& value);     static bool GetValue(ENTITY* note, VORNString& value);
    static bool SetValueType(ENTITY* note, int const& type);         static bool GetValueType(ENTITY* note, int& type);
    static bool setBlendSurfaceAttrib(ENTITY* face);                 static bool getBlendSurfaceAttrib(ENTITY* face);
    static bool setSurfUnBoundness(ENTITY* face);                    static bool SetCurveUnboundness(ENTITY* edge);

    // replace: an attribute of that name gets the new value; else another one is added. wide: a text outside ASCII may
    // become an ATTRIB_GEN_WSTRING.
    static bool IsAttribPresent(ENTITY* entity, char const* name);
    static bool SetIntegerAttrib(ENTITY* entity, char const* name, int value, bool replace,
                                 split_action split, merge_action merge, trans_action transform, copy_action copy);
    static bool SetStringAttrib(ENTITY* entity, char const* name, VORNString const& value, bool replace,
                                split_action split, merge_action merge, trans_action transform, copy_action copy, bool wide);

    // layers: the layer number too, but not of edges, where it would keep their vertices from being merged
    static bool transferAttributes(ENTITY* created, VORNIdentifier const& source, VORNAttributeExporter* exporter, bool layers);
    static bool transferPIDAttribute(ENTITY* created, VORNIdentifier const& source, VORNAttributeExporter* exporter);
    static bool transferPNameAttribute(ENTITY* created, VORNIdentifier const& source, VORNAttributeExporter* exporter);
    static bool transferSurfUnboundedness(ENTITY* created, VORNIdentifier const& source, VORNAttributeExporter* exporter);
};

#pragma GCC visibility pop
