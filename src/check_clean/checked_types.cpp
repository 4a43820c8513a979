// The types of features that are checked, and their rules: name, code, number, third value, the answer for
// what is no feature, what a rule looks for, how that is mended, and what else is its own.
#include "check_clean/rules.h"

#define VEK_CHECKED_TYPE(Class, Base, rules, kind, ...) \
  class Class : public CheckedFeature<Base, rules> {    \
    VEK_COMPONENT(Class, Base)                          \
  };                                                    \
  VEK_EXTENSION(Class, kind, __VA_ARGS__)               \
  VEK_ANSWERS(Class, VekICheckObject)                   \
  VEK_ANSWERS(Class, VekICleanObject)

// ---- Views, what they generate, and what the user changed of it ----

static constexpr Rule kView[] = {
    {"DrwHlrView_0", "HLV_0", 51404, 1, E_FAIL, IsGenerationLostWithProducts},
    {"DrwHlrView_1", "HLV_1", 51404, 1, E_FAIL, IsGenerationLost},
    {"DrwHlrView_2", "HLV_2", 51409, 1, E_FAIL, HasEmptyEntries, RemoveEmptyEntries}};
VEK_CHECKED_TYPE(VekExtCheckDrwHlrView, VekCheckFeature, kView, VekDataExtension, "HlrViewFeat")

static constexpr Rule kLine[] = {
    {"GenItem_0", "GIE_0", 50504, 2, E_FAIL, HasNoGeometry, Delete, Naming::kFirst, Naming::kNot, S_OK}};
VEK_CHECKED_TYPE(VekExtCheckGenItem, VekCheckEarlyFeature, kLine, VekDataExtension, "VekEarlyGenItem")

static constexpr Rule kPoint[] = {
    {"GenPoint_0", "GPT_0", 51408, 1, S_OK, IsOrphan, Delete, Naming::kFirst, Naming::kNot, S_OK}};
VEK_CHECKED_TYPE(VekExtCheckGenPoint, VekCheckEarlyFeature, kPoint, VekDataExtension, "VekEarlyGenPoint")

static constexpr Rule kArea[] = {{"DrwGenShape_1", "DWH_1", 50904, 3, E_FAIL, IsOrphan}};
VEK_CHECKED_TYPE(VekExtCheckDrwGenShape, VekCheckEarlyFeature, kArea, VekDataExtension, "VekEarlyGenShape")

static constexpr Rule kMappingElement[] = {
    {"DrwOldGME_0", "GME_0", 51403, 1, E_FAIL, IsUnlisted},
    {"DrwOldGME_1", "GME_1", 51403, 1, S_OK, IsOfOtherPart, RefuseToReroute, Naming::kLast}};
VEK_CHECKED_TYPE(VekExtCheckDrwOldGME, VekCheckFeature, kMappingElement, VekDataExtension,
                 "GenItemMappingElt", "LigthGenItemMappingElt")

// ---- Patterns ----

static constexpr Rule kPattern[] = {
    {"DrwPattern_1", "DWT_1", 51200, 3, E_FAIL, IsOrphan, Delete, Naming::kFirst, Naming::kFirstOnLine}};
VEK_CHECKED_TYPE(VekExtCheckDrwPattern, VekCheckEarlyFeature, kPattern, VekDataExtension, "Pattern")

static constexpr Rule kPatternTable[] = {
    {"DrwPatternMappingTable_0", "DWP_0", 50807, 3, S_OK, IsPatternTableUnused, DeletePatternTable},
    {"DrwPatternMappingTable_1", "DWP_1", 50807, 1, E_FAIL, IsOrphan, DeletePatternTable}};
VEK_CHECKED_TYPE(VekExtCheckDrwPatternMappingTable, VekCheckFeature, kPatternTable, VekCodeExtension,
                 "PatternMappingTable")

// ---- Operators and their marks ----

static constexpr Rule kSection[] = {
    {"DrwOpSection_0", "DOS_0", 51208, 1, S_OK, HasSectionConnections, DropSectionConnections, Naming::kLast},
    {"DrwOpSection_1", "DOS_1", 51404, 1, E_FAIL, IsOrphan}};
VEK_CHECKED_TYPE(VekExtCheckDrwOpSection, VekCheckFeature, kSection, VekDataExtension, "Section")

static constexpr Rule kProjection[] = {
    {"DrwOpProjection_0", "DOP_0", 51408, 1, S_OK, HasProjectionConnections, DeleteProjectionConnections}};
VEK_CHECKED_TYPE(VekExtCheckDrwOpProjection, VekCheckFeature, kProjection, VekDataExtension, "Projection")

static constexpr Rule kBreakout[] = {
    {"DrwOpBreakout_0", "DOB_0", 51408, 1, S_OK, HasBreakoutConnections, DeleteBreakoutConnections}};
VEK_CHECKED_TYPE(VekExtCheckDrwOpBreakout, VekCheckFeature, kBreakout, VekDataExtension, "DrwBreakOut")

static constexpr Rule kCallout[] = {{"DrwCallout_1", "DWC_1", 50904, 3, E_FAIL, IsCalloutLost, DeleteCallout},
                                    {"DrwCallout_2", "DWC_2", 50904, 2, S_OK, CountHiddenArrows, ShowArrows}};
VEK_CHECKED_TYPE(VekExtCheckDrwCallout, VekCheckFeature, kCallout, VekDataExtension, "DrwCallout")

// ---- Ties to 3D ----

static constexpr Rule kAxisSystem[] = {
    {"DrwAxisSystem_0", "DAS_0", 51208, 1, S_OK, HasNeedlessAxisLink, DropAxisLink, Naming::kLast}};
VEK_CHECKED_TYPE(VekExtCheckDrwAxisSystem, VekCheckFeature, kAxisSystem, VekDataExtension, "DrwAxisSysteme")

static constexpr Rule kExternalLink[] = {
    {"DrwExternalLink_0", "DWE_0", 51304, 1, S_OK, IsExternalLinkLost, Delete, Naming::kNot}};
VEK_CHECKED_TYPE(VekExtCheckDrwExternalLink, VekCheckEarlyFeature, kExternalLink, VekDataExtension,
                 "VekDrwExternalLink")

static constexpr Rule kProjectedAxis[] = {{"DrwProjectedAxis_1", "DWA_1", 50904, 3, E_FAIL, IsOrphan}};
VEK_CHECKED_TYPE(VekExtCheckDrwProjectedAxis, VekCheckFeature, kProjectedAxis, VekDataExtension,
                 "ProjectedAxis")

// ---- Records of generated dimensions ----

static int FindNothing(const VekISpecObject_var&) {
  return 0;
}
static constexpr Rule kDimensionOptions[] = {{"DrwGenDim_0", "DWG_0", 50904, 1, S_OK, FindNothing},
                                             {"DrwGenDim_1", "DWG_1", 50904, 3, E_FAIL, IsOrphan}};
VEK_CHECKED_TYPE(VekExtCheckDrwGenDim, VekCheckEarlyFeature, kDimensionOptions, VekDataExtension,
                 "VekGenDimEarly")

static constexpr Rule kDimension[] = {{"DrwGenDimInfo_0", "GDI_0", 51404, 1, E_FAIL, IsOrphan}};
VEK_CHECKED_TYPE(VekExtCheckDrwGenDimInfo, VekCheckFeature, kDimension, VekDataExtension, "GenDimInfo")
