// The numbers that drafting keeps in views, contexts and results, and their names. Any number may
// be stored in them: what they get comes from files and from 3D sources.
#pragma once

#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

// 2D type of a generated item.
enum Drw2DType : int { Drw2DNone, Drw2DPoint, Drw2DLine, Drw2DCircle, Drw2DSpline, Drw2DEllipse };

enum VekDrwGeomState : int { VekDrwGeomPersistent = 0, VekDrwGeomTemporary = 2 };

// How a generated edge shows. An edge that says nothing answers a blank.
enum VekDrwShowMode : char {
  VekDrwVisible = 'v',
  VekDrwHidden = 'c',          // behind the model
  VekDrwHiddenByClient = 'h',  // also drawn as a hidden line
  VekDrwNotDrawn = 's',        // smooth, deleted, or left out by the view's style
  VekDrwZigZag = 'z',
  VekDrwReplaced = 'w',  // not drawn: other elements stand in its place
  VekDrwUnmarked = 'r',  // drawn as visible, and no edge of the model: profiles, bend lines
};

// Type of a view. Neighbours are named by where they stand on the sheet.
enum VekDrwViewType : int {
  VekDrwNoView = 0,  // drawn by hand
  VekDrwFrontView = 1,
  VekDrwLeftView = 2,
  VekDrwRightView = 3,
  VekDrwTopView = 4,
  VekDrwBottomView = 5,
  VekDrwRearView = 6,
  VekDrwProjectionView = 7,
  VekDrwIsometricView = 8,
  VekDrwSectionView = 9,
  VekDrwSectionCut = 10,
  VekDrwDetailView = 11,  // also a clipping view
  VekDrwManualView = 12,  // does not follow the model
  VekDrwEmptyView = 13,   // a frame without content
  VekDrwProfileSketch = 14,
  VekDrwUnfoldedView = 15,
};
using VekDftViewType = VekDrwViewType;

// False for views that are drawn by hand from the start, or not at all.
inline bool VekDrwMayShowModel(int viewType) {
  return viewType != VekDrwNoView && viewType != VekDrwEmptyView;
}
// True when the view is computed from the model: its update takes time, which the user is told of.
inline bool VekDrwIsGeneratedView(int viewType) {
  return VekDrwMayShowModel(viewType) && viewType != VekDrwManualView && viewType != VekDrwProfileSketch;
}

inline bool VekDrwIsDrawn(char showMode) {
  return showMode != VekDrwNotDrawn && showMode != VekDrwReplaced;
}
inline bool VekDrwIsHiddenLine(char showMode) {
  return showMode == VekDrwHidden || showMode == VekDrwHiddenByClient;
}

// How the content of a view is computed.
enum VekDrwGenerationMode : int {
  VekDrwExactMode = 0,
  VekDrwRasterMode = 1,       // a picture
  VekDrwApproximateMode = 2,  // lines made from the picture
};

// Hidden lines of a view and of its bodies.
enum VekDrwHiddenLines : int {
  VekDrwNoHiddenLines = 0,
  VekDrwAllHiddenLines = 1,
  VekDrwAutomaticHiddenLines = 3,  // but not those that the engine excludes
};

// Wires of the 3D model.
enum VekDrwWireMode : int {
  VekDrwNoWires = 0,
  VekDrwWires = 1,
  VekDrwWiresAlwaysVisible = 2,  // nothing hides them
};

enum VekFilletRepresentation : int {
  VekFilletNone,
  VekFilletBoundaries,
  VekFilletSymbolic,
  VekFilletOriginalEdges,
  VekFilletProjectedOriginalEdges
};

// Representation mode of a generation context.
enum VekDftRepresentationMode : int {
  VekDftExact,
  VekDftVisualisationOnly,
  VekDftVisualisation,
  VekDftNoResultRead
};

// Which representations of a product a view shows, 0 to 5. Contexts carry it as keyword "vekDftGenRepPolicy"
// + number.
enum vekDftGenRepPolicy : int {};

// Contributions to an update stamp; their bits are 0x01, 0x02, 0x04, 0x08, 0x10 and 0x40.
enum vekDftGenTSAlgo : int {};

// Kinds of operators that a result or a representation names.
enum VekDftGenOperatorType : int {
  VekDftGenBrokenView,
  VekDftGenBreakout,
  VekDftGen3DBox,    // also 3D clipping
  VekDftGenDetail,   // also view clipping
  VekDftGenSection,  // also section cut
  VekDftGenEngineOption,
  VekDftGenNotComputed,
  VekDftGenUnfoldedSection
};

// Counted list of operator kinds; positions count from 1.
class VekListOfVekDftGenOperatorType : public virtual VekBaseUnknown,
                                       public VekListVal<VekDftGenOperatorType> {
  VEK_COMPONENT(VekListOfVekDftGenOperatorType)
};
using VekDftListOfOperatorType = VekListOfVekDftGenOperatorType;

// Bits of an operator mask.
enum VekDftGenOperatorList : int {
  VekDftSectionBit = 2,
  VekDftUnclippedDetailBit = 8,
  VekDftExactUnclippedDetailBit = 16,
  VekDftQuickUnclippedDetailBit = 32,
  VekDftClippedDetailBit = 64,
  VekDftExactClippedDetailBit = 128,
  VekDftQuickClippedDetailBit = 256,
  VekDftBreakLinesBit = 512,
  VekDftBreakoutBit = 1024,
  VekDft3DBoxBit = 2048  // also 3D clipping
};

enum VekDftGenFilterCriterion : int {
  VekDftFilterBoxSize,
  VekDftFilterOcclusionCandidate,
  VekDftFilterOcclusionVerdict,
  VekDftFilterDetail,
  VekDftFilterClipping,
  VekDftFilterBrokenView,
  VekDftFilterBreakout,
  VekDftFilter3DBox,
  VekDftFilterSectionView1,
  VekDftFilterSectionView2,
  VekDftFilterSectionCut1,
  VekDftFilterSectionCut2
};

// Occlusion kind of an item; 4 = it has none.
enum VekDftGenOcclusionType : int { VekDftNoOcclusionType = 4 };

// Hidden lines of one result.
enum VekDftGenHiddenLineMode : int {
  VekDftHiddenLinesAsView,
  VekDftNoHiddenLines,
  VekDftHiddenLines,
  VekDftHiddenLinesAutoHide
};

// Whether sections cut a result. Other values: not cut in section mode 2.
enum VekDftGenCutModeForSection : int { VekDftCutAsRequested, VekDftCut, VekDftNotCut };

// Values that results keep; 0 asks for nothing special.
enum VekDftBodyFilterDefinition : int {
  VekDftBodyFilterAsked = 1  // wires (first value) or points (second)
};
enum VekDftBodyGeomType : int { VekDftReplacedBody = 1 };  // other elements stand for its edges
enum VekDftGraphicPriority : int {};                       // of its colour, line type and width

// What a section shows.
enum VekSectionType : int {
  VekSectionAndBehind = 0,
  VekSectionFacesOnly = 1,  // a section cut
};

// Kinds of section views that programs ask for. An aligned one lays the pieces of an angled profile side by
// side, each as long as it is.
enum VekDrwSectionKind : int {
  VekDrwOffsetSection = 0,     // shows what is cut, and what lies behind it
  VekDrwOffsetSectionCut = 1,  // only what is cut
  VekDrwAlignedSection = 2,
  VekDrwAlignedSectionCut = 3,
};

// Kinds of details and clippings that programs ask for.
enum VekDrwDetailKind : int {
  VekDrwExactDetail = 0,  // its lines are computed anew
  VekDrwQuickDetail = 1,  // it cuts those that are drawn already
};

// What a new view takes over from its reference view: bits of a mask.
enum VekDrwTakenOver : int {
  VekDrwTakeStyle = 1,
  VekDrwTakeGraphicChanges = 2,
  VekDrwTakeSettings = 4,
  VekDrwTakeBreaks = 8,
  VekDrwTakeBreakouts = 16,
  VekDrwTakeBox3D = 32,
};

// How the segments of a section's profile come to lie in the view.
enum VekSectionUnfolding : int {
  VekSectionAsDrawn = 0,   // every other segment is a step between two cuts
  VekSectionUnfolded = 1,  // side by side, in line with the first
  VekSectionBridge = 2,    // side by side in the direction of the view, from its origin on
};

// What a sketch is analysed for. The flag of the section operators is the reverse: 1 aligned, 0 offset.
enum VekDftSectionProfileType : int {
  VekAlignedSectionProfile = 0,  // unfolds
  VekOffsetSectionProfile = 1,   // plane
  VekClosedProfile = 2           // detail, clipping, breakout, break
};

// How modified views are to be updated; accepted and not read.
enum VekMV2PUpdateMode : int {};
