#pragma once

class ATTRIB_GEN_NAME;
class ENTITY;
class VORNString;

// The names under which translation data stands on kernel entities. It travels with them through model files, copies,
// splits and merges, and is how import, healing and export tell each other what they know.
//
// Names compare exactly, case counts. A writer adds its attribute even beside one of the same name; a reader takes the
// first, unless it asks for all names of an entity.
namespace Ko_AttribName {
// What the source said of an entity.
inline constexpr char const
    *Alias              = "ATTRIB_XTOLM_ALIAS",                // text; one attribute an alias
    *Name               = "ATTRIB_XTOLM_NAME",                 // text
    *Id                 = "ATTRIB_XTOLM_ID",                   // text, "DE:" and a number, or an integer
    *Layer              = "ATTRIB_XTOLM_LAYER",                // integer, 0 or more
    *LayerName          = "ATTRIB_XTOLM_LAYER_NAME",           // text
    *LineFont           = "ATTRIB_XTOLM_LINEFONT",             // integer, 0 or more
    *LineWeight         = "ATTRIB_XTOLM_LINEWEIGHT",           // integer, 0 or more
    *LineType           = "ATTRIB_XTOLM_LINETYPE",             // integer
    *Thickness          = "ATTRIB_XTOLM_THICKNESS",            // real
    *Pick               = "ATTRIB_XTOLM_PICK",                 // integer, not 0: can be picked
    *Show               = "ATTRIB_XTOLM_SHOW",                 // integer, not 0: visible
    *UnitFactor         = "ATTRIB_XTOLM_CONVFACT",             // real: scale of the source file's unit
    *PointSet           = "PSET",                              // text: the VDA-FS point set that a point came from
    *DirectedPointSet   = "MDI",                               // text: the same for points with directions
    *SourceEntity       = "entity source";                     // pointer: the source's own object

// Marks. Readers ask whether they are there, except for the two unbounded ones, whose integer counts.
inline constexpr char const
    *FreeSurface        = "QEBATTRIB_FREE_SURFACE",            // on a sheet body made from a free surface
    *FreeCurve          = "QEBATTRIB_FREE_CURVE",              // on a wire body
    *FreePoint          = "QEBATTRIB_FREE_POINT",              // on a point body
    *UnboundedPlane     = "QEBATTRIB_UNBOUNDED_PLANE",         // on a face; 1: unbounded
    *UnboundedSurface   = "QEBATTRIB_UNBOUNDED_SURFACE",       // not 0: unbounded
    *AssemblyCutTool    = "QEBATTRIB_ASSY_CUT_TOOL",           // on a body that cuts through an assembly
    *SeparatedBodies    = "ATTRIB_XTOLM_SEPARATED_BODIES",     // on a group of the bodies that healing made of one
    *AnalyticSurface    = "ATTRIB_XTOLM_ANALYTIC_SURFACE";     // on a face; only ever removed

// What other software calls the same: the generic names are tried before ours, the old ones after, and only on request.
inline constexpr char const
    *GenericLayer       = "VORN_LAYER",        *OldLayer       = "AttPV_Ps_Layer",
    *GenericName        = "VORN_NAME",         *OldName        = "AttPV_Ps_Label",
    *GenericThickness   = "VORN_THICKNESS",    *OldThickness   = "AttPV_Ps_Thickness",
    *GenericPick        = "VORN_PICK",         *OldPick        = "AttPV_Ps_Pick",
    *GenericShow        = "VORN_SHOW",         *OldShow        = "AttPV_Ps_Show",
    *GenericLineType    = "VORN_LINETYPE",     *OldLineType    = "AttPV_Ps_LineType",
    *GenericLineFont    = "VORN_LINEFONT";
}

// The attribute's text, narrow or wide. False, and the text untouched, for null or a value of another kind.
bool ko_attribute_text(ATTRIB_GEN_NAME const* attribute, VORNString& text);

// The value of the entity's first attribute of this name. False, and the value untouched: it has none, or one of another
// kind.
//
//     int mark = 0;
//     return ko_named_value(face, Ko_AttribName::UnboundedPlane, mark) && mark == 1;
bool ko_named_value(ENTITY const* entity, char const* name, int& value);
bool ko_named_value(ENTITY const* entity, char const* name, double& value);
bool ko_named_value(ENTITY const* entity, char const* name, VORNString& text);
