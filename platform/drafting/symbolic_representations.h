// Symbolic representations: 2D elements that 3D sources ask a view to show in place of, or beside, their
// geometry.
//
// What is set is kept with a reference of its own, or copied. Pointers handed out carry a reference or are
// new. E_INVALIDARG answers a null argument, E_FAIL a value that was never set.
#pragma once

#include "platform/drafting/drafting_enums.h"
#include "platform/math/transformations.h"
#include "platform/runtime/components.h"
#include "platform/runtime/lists.h"

class VekDftGenDrsupTags;
// This declaration alone would not do: VekDftGenThreadPlacement holds a transformation by value,
// so the includes above have to supply the complete type.
class VekMathTransformation;
// Passed by reference in this header, so a declaration is enough here; whoever calls
// SetTransformation needs the full type.
class VekMathTransformation2D;
class VekVisPropertiesPrivateValues;
class VekVisPropertiesValues;
VEK_HANDLES(VekBody);
VEK_HANDLES(VekEdge);
VEK_HANDLES(VekFace);
VEK_HANDLES(VekIDftGenApplicativeInfoContainer);
// The handles of this and the next two interfaces are made here, ahead of the classes further
// down, which therefore have no VEK_HANDLES line of their own.
VEK_HANDLES(VekIDftGenSRMappingElement);
VEK_HANDLES(VekIDftGenSymbolicRepresentation);
VEK_HANDLES(VekIDftGenSymbolicRepresentationSpecification);
VEK_HANDLES(VekIDftLinkableObject);
VEK_HANDLES(VekISketch);

// ---- What all kinds have ----

class VekIDftGenSymbolicRep : public virtual VekBaseUnknown {
  // The base is inherited virtually, so an object with several of these interfaces shares one
  // VekBaseUnknown. A static_cast cannot lead from it down to an interface; a handle or a query
  // has to.
  VEK_DECLARE_INTERFACE(VekIDftGenSymbolicRep)
  using Objects = VekListValVekBaseUnknown_var;
  // 0 the same one, 2 another.
  virtual HRESULT CompareSR(VekIDftGenSymbolicRep* other, int* difference) = 0;
  virtual HRESULT SetUpdateStatus(int status) = 0;
  virtual HRESULT GetUpdateStatus(int* status) = 0;
  virtual HRESULT GetKindFlag(const void*, int* flag) = 0;
  // Has a body, so implementers need not override it. It still takes a place among the virtual
  // functions: removing it would shift those after it for callers that are not rebuilt.
  virtual HRESULT ReservedOperation1() { return E_NOTIMPL; }
  // Makes the elements in the view: the first item of `views`, or the view of that item.
  virtual HRESULT StoreInView(VekIUnknownList* views, Objects* elements) = 0;
  virtual HRESULT SetOwnerName(const char* name) = 0;
  // Written into the caller's string, so nothing has to be released, unlike what comes through the
  // double pointers below.
  virtual HRESULT GetOwnerName(VekString& name) = 0;
  // The transformation is copied, so the caller may change or drop its own afterwards.
  virtual HRESULT SetPlacement(const VekMathTransformation* placement) = 0;
  // The result is a new transformation that the caller has to delete; changing it does not move
  // the representation.
  virtual HRESULT GetPlacement(VekMathTransformation** placement) = 0;
  virtual HRESULT SetOriginLinkInfo(VekBaseUnknown* info) = 0;
  virtual HRESULT SetOrigin(VekBaseUnknown* origin) = 0;
  virtual HRESULT GetOriginLinkInfo(VekBaseUnknown** info) = 0;
  // Before SetOrigin has been called this fails, so look at the answer before using the pointer.
  // The origin and its link info are set by separate calls, and having one does not mean having
  // the other.
  virtual HRESULT GetOrigin(VekBaseUnknown** origin) = 0;
  virtual HRESULT SetGenResult(VekBaseUnknown* result) = 0;
  virtual HRESULT GetGenResult(VekBaseUnknown** result) = 0;
  // Null leaves the operators as they are.
  virtual HRESULT SetRelimitation(int flag, const VekDftListOfOperatorType* operators) = 0;
  virtual HRESULT SetGraphicProperties(const VekVisPropertiesPrivateValues& properties) = 0;
  virtual HRESULT SetInstanceContext(VekBaseUnknown* context) = 0;
  virtual HRESULT GetInstanceContext(VekBaseUnknown** context) = 0;
  // Parameters add up, and this interface has no call to take one back. They come in as plain
  // characters, while GetSpecParameters answers Unicode strings.
  virtual HRESULT AddSpecParameter(const char* parameter) = 0;
  virtual HRESULT ReservedOperation2() { return E_NOTIMPL; }
  virtual HRESULT SetSpecName(const VekUnicodeString& name) = 0;
  // Both do their work and answer E_NOTIMPL.
  virtual HRESULT SetSpecKind(const int* kind) = 0;
  // FAILED is true even when `kind` has been filled, so a caller that skips the value on failure
  // would never see it.
  virtual HRESULT GetSpecKind(int* kind) = 0;
  // Has the same parameters as StoreInView, so the compiler does not notice when one is called for
  // the other.
  virtual HRESULT CreateInView(VekIUnknownList* views, Objects* elements) = 0;
  virtual HRESULT GetSpecName(VekUnicodeString& name) = 0;
  virtual HRESULT InitFromGenResult(VekBaseUnknown* result) = 0;
  // The argument is untyped: caller and receiver have to agree on what it points to, as no
  // compiler checks it.
  virtual HRESULT ForwardToOriginLink(void* argument) = 0;
  virtual HRESULT GetSpecParameters(VekListValVekUnicodeString& parameters) = 0;
};
VEK_HANDLES(VekIDftGenSymbolicRep);

// Answered by generative views.
class VekIDftGenSRFactory : public virtual VekBaseUnknown {
  // A representation comes from here without content, since the creators take nothing but the
  // identifier of an interface. The content goes in through the interface of its kind, and
  // StoreInView then makes the elements.
  VEK_DECLARE_INTERFACE(VekIDftGenSRFactory)
  virtual HRESULT QueryOnDocument(const IID& iid, void** out) = 0;
  // Where the generated geometry of the view lies.
  virtual HRESULT GetGeometryContainer(VekBaseUnknown* view, VekBaseUnknown** container) = 0;
  virtual HRESULT ReservedCreator() { return E_NOTIMPL; }
  // Here and in the creators below, `out` has to be the address of a pointer to the very interface
  // that `iid` names. The pointer travels as void, so a wrong pair compiles and goes wrong when it
  // is used.
  virtual HRESULT CreateThreadSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateThreadTopSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateThreadTopFromTRSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateThread2DSymbolSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateDressSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateTPSViewSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateGeoReplTextSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateSymbolSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateCenterLineSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateAxisLineWithProvSR(const IID& iid, void** out) = 0;
  virtual HRESULT CreateADSRDuplicator(const IID& iid, void** out) = 0;
  virtual HRESULT CreateAreaFillSR(const IID& iid, void** out) = 0;
  virtual HRESULT Create2DGeometrySR(const IID& iid, void** out) = 0;
};
VEK_HANDLES(VekIDftGenSRFactory);

// ---- Geometry, fills, lines ----

// The last one set counts: a polyline, a point or a circle.
class VekIDftGenSR2DGeometry : public virtual VekBaseUnknown {
  // There is room for one shape, so a drawing of a circle and a polyline takes two
  // representations.
  VEK_DECLARE_INTERFACE(VekIDftGenSR2DGeometry)
  virtual HRESULT SetPoints(const VekListVal<VekMathPoint2D>& points) = 0;
  virtual HRESULT SetPoint(const VekMathPoint2D& point) = 0;
  virtual HRESULT SetCircle(const VekMathPoint2D& center, double radius) = 0;
};
VEK_HANDLES(VekIDftGenSR2DGeometry);

class VekIDftGenSRAreaFill : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSRAreaFill)
  virtual HRESULT SetColoringPattern(unsigned color) = 0;
  // Offset, angle and pitch are all double, and line type and thickness both int, so exchanged
  // arguments compile without a word.
  virtual HRESULT SetHatchingPattern(double offset, double angle, double pitch, int lineType, int thickness,
                                     unsigned color) = 0;
  virtual HRESULT SetDottingPattern(double pitch, int dotting1, int dotting2, unsigned color) = 0;
  // Thickness stands before line type here, but after it in SetHatchingPattern. Both are int: a
  // call copied from one to the other compiles with the two values exchanged.
  virtual HRESULT SetVectorPattern(const VekUnicodeString& name, double angle, double scale, int thickness,
                                   int lineType, unsigned color) = 0;
  // Fewer points enclose no area that could be filled.
  virtual HRESULT SetContour(const VekListVal<VekMathPoint2D>& points) = 0;  // three points at least
  // Fails until SetContour has been called; the points go into a list that the caller owns.
  virtual HRESULT GetContour(VekListVal<VekMathPoint2D>& points) = 0;
};
VEK_HANDLES(VekIDftGenSRAreaFill);

class VekIDftGenAxisLineWithProvSR : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenAxisLineWithProvSR)
  virtual HRESULT SetElement(VekBaseUnknown* element) = 0;
  virtual HRESULT GetElement(VekBaseUnknown** element) = 0;
  // The references may be null, and so may what receives them.
  virtual HRESULT SetAxis(const VekMathLine* line, VekBaseUnknown* secondary, VekBaseUnknown* primary) = 0;
  // The order is line, secondary, primary, as in SetAxis. Both references have one type, so
  // exchanged ones compile. Whoever wants just the line passes null for the other two.
  virtual HRESULT GetAxis(VekMathLine** line, VekBaseUnknown** secondary, VekBaseUnknown** primary) = 0;
  // This setter and the next two answer nothing, so a caller cannot learn from them whether a
  // value was accepted.
  virtual void SetColor(int red, int green, int blue) = 0;
  virtual void SetLineType(int type) = 0;
  virtual void SetThickness(int thickness) = 0;
  // The collection can have any length as far as the compiler knows, so the caller has to see to
  // the count.
  virtual HRESULT SetOverruns(const VekRawColldouble& values) = 0;  // two
};
VEK_HANDLES(VekIDftGenAxisLineWithProvSR);

class VekIDftGenSRCenterLine : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSRCenterLine)
  virtual HRESULT SetCircle(const VekMathCircle* circle) = 0;
  // The circle is new and the caller's to delete.
  virtual HRESULT GetCircle(VekMathCircle** circle) = 0;
  virtual HRESULT SetDefaultExtensions(bool byDefault) = 0;
  virtual HRESULT GetDefaultExtensions(bool& byDefault) = 0;
  virtual HRESULT SetElement(VekBaseUnknown* element) = 0;
  virtual HRESULT GetElement(VekBaseUnknown** element) = 0;
  // Passed as one collection, so a wrong number of values is not caught at compile time.
  virtual HRESULT SetExtensions(const VekRawColldouble& values) = 0;  // four
  // Where one branch points, in the view: the last one set.
  virtual HRESULT SetReferencePoint(const VekMathPoint2D& point) = 0;
  // Point and direction displace each other: SetReferencePoint followed by SetReferenceDirection
  // leaves the direction in force.
  virtual HRESULT SetReferenceDirection(const VekMathVector2D& direction) = 0;
};
VEK_HANDLES(VekIDftGenSRCenterLine);

// Restyles generated edges.
class VekDftGen3DCurveWithProvenance;
class VekIDftGenSRDress : public virtual VekBaseUnknown {
  // A curve without provenance stays with the caller, who then still has to free it. Who owns a
  // curve after AddCurve thus depends on the curve itself.
  VEK_DECLARE_INTERFACE(VekIDftGenSRDress)
  // Takes the curve over, if it has provenance.
  virtual HRESULT AddCurve(VekDftGen3DCurveWithProvenance* curve) = 0;
  // After this a caller can no longer rely on pointers to curves that AddCurve took over.
  virtual HRESULT ClearCurves() = 0;
};
VEK_HANDLES(VekIDftGenSRDress);

// ---- Texts and symbols ----

class VekIDftGenSRGeoReplText : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSRGeoReplText)
  virtual HRESULT SetText(const VekUnicodeString& text) = 0;
  virtual HRESULT GetText(VekUnicodeString* text) = 0;
  virtual HRESULT SetTextProperties(VekBaseUnknown* properties, int range) = 0;
  virtual HRESULT GetTextProperties(VekBaseUnknown** properties, int* range) = 0;
  virtual HRESULT SetReplacedGeometry(VekBaseUnknown* geometry) = 0;
  virtual HRESULT GetReplacedGeometry(VekBaseUnknown** geometry) = 0;
  // Numbers convert silently, so exchanged arguments lose the angle: SetTextAngle(0.5, 1) arrives
  // as 0 and 1.0.
  virtual HRESULT SetTextAngle(int followsGeometry, double angle) = 0;
  virtual HRESULT GetTextAngle(int* followsGeometry, double* angle) = 0;
  // Anchor and attachment: each the last one set, in space or in the view.
  virtual HRESULT SetAnchor3D(const VekMathPoint& point) = 0;
  // Displaces an anchor set in space, but leaves the attachment alone: a text may be anchored in
  // the view and attached in space.
  virtual HRESULT SetAnchor2D(const VekMathPoint2D& point) = 0;
  virtual HRESULT GetAnchor3D(VekMathPoint* point) = 0;
  virtual HRESULT GetAnchor2D(VekMathPoint2D* point) = 0;
  virtual HRESULT SetLeaderKind(int kind) = 0;
  virtual HRESULT SetAttachment3D(const VekMathPoint& point) = 0;
  // Displaces an attachment set in space, and is displaced by a later one there.
  virtual HRESULT SetAttachment2D(const VekMathPoint2D& point) = 0;
  virtual HRESULT GetAttachment3D(VekMathPoint* point) = 0;
  virtual HRESULT GetAttachment2D(VekMathPoint2D* point) = 0;
  virtual HRESULT SetLeaderSymbol(int symbol) = 0;
  virtual HRESULT GetLeaderSymbol(int* symbol) = 0;
  virtual HRESULT SetTemplate(VekBaseUnknown* textTemplate, unsigned char withLinks) = 0;
  virtual HRESULT GetDrwTextInteger1(int& value) = 0;
  // The constant reference accepts a literal as well as a variable, while the getter needs a
  // variable to write to.
  virtual HRESULT SetDrwTextInteger1(const int& value) = 0;
  virtual HRESULT GetDrwTextInteger2(int& value) = 0;
  virtual HRESULT SetDrwTextInteger2(const int& value) = 0;
  virtual HRESULT GetDrwTextInteger3(int& value) = 0;
  virtual HRESULT SetDrwTextInteger3(const int& value) = 0;
  // Here the flag comes after the parameters, which SetTemplate does not take.
  virtual HRESULT SetTemplateWithParameters(VekBaseUnknown* textTemplate,
                                            const VekListValVekBaseUnknown_var& parameters,
                                            unsigned char withLinks) = 0;
};
VEK_HANDLES(VekIDftGenSRGeoReplText);

class VekIDftGenSRSymbol : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSRSymbol)
  virtual HRESULT SetSymbolSketch(VekISketch* sketch) = 0;
  // The sketch comes with a reference that the caller has to release. Position, frame, scale and
  // properties are written into the caller's own variables instead.
  virtual HRESULT GetSymbolSketch(VekISketch** sketch) = 0;
  virtual HRESULT SetSymbolPosition(const VekMathPoint& position) = 0;
  virtual HRESULT GetSymbolPosition(VekMathPoint* position) = 0;
  // Both vectors have one type, so the compiler does not notice when they are exchanged;
  // GetSymbolFrame returns them in the same order.
  virtual HRESULT SetSymbolFrame(const VekMathVector& first, const VekMathVector& second) = 0;
  virtual HRESULT GetSymbolFrame(VekMathVector* first, VekMathVector* second) = 0;
  virtual HRESULT SetScaleMode(int mode) = 0;
  virtual HRESULT GetScaleMode(int* mode) = 0;
  virtual HRESULT SetSymbolScale(double scale) = 0;
  virtual HRESULT GetSymbolScale(double* scale) = 0;
  virtual HRESULT SetSymbolProperties(const VekVisPropertiesValues& properties) = 0;
  virtual HRESULT GetSymbolProperties(VekVisPropertiesValues* properties) = 0;
};
VEK_HANDLES(VekIDftGenSRSymbol);

// ---- Threads ----

class VekIDftGenSRThreadBase : public virtual VekBaseUnknown {
  // Whoever holds a thread representation without knowing its kind asks here first, and then
  // queries for the interface named, instead of trying one after the other.
  VEK_DECLARE_INTERFACE(VekIDftGenSRThreadBase)
  // Identifier of the interface of its kind.
  virtual HRESULT GetThreadKind(IID* kind) = 0;
};
VEK_HANDLES(VekIDftGenSRThreadBase);

// Where a thread lies, with its diameter.
struct VekDftGenThreadPlacement {
  VekMathTransformation transformation;
  // Starts at 0, so a structure that nobody has filled has a defined value.
  double diameter = 0;
};

// Setters answer S_FALSE when the object is the one already kept.
class VekIDftGenSRThread : public virtual VekBaseUnknown {
  // S_FALSE passes SUCCEEDED, so test with that and not for equality with S_OK; otherwise setting
  // the same object twice would look like a failure.
  VEK_DECLARE_INTERFACE(VekIDftGenSRThread)
  virtual HRESULT SetThreadObjects(VekBaseUnknown* thread, VekBaseUnknown* second, VekBaseUnknown* third) = 0;
  virtual HRESULT GetThreadObject(VekBaseUnknown** thread) = 0;
  // Thread and second object can be read back one by one. The third one given to SetThreadObjects
  // has no getter in this interface.
  virtual HRESULT GetSecondObject(VekBaseUnknown** second) = 0;
  virtual HRESULT SetThreadMode(int mode) = 0;
  virtual HRESULT GetThreadMode(int* mode) = 0;
  virtual HRESULT SetThreadPlacement(const VekDftGenThreadPlacement* placement, VekBaseUnknown* object,
                                     const VekUnicodeString* name) = 0;
  // Placement and name are written into the caller's variables, while `out` receives an interface
  // pointer of the type that `iid` names, with a reference to release.
  virtual HRESULT GetThreadPlacementAndQuery(VekDftGenThreadPlacement* placement, const IID& iid, void** out,
                                             VekUnicodeString* name) = 0;
  virtual HRESULT SetQueryObject(VekBaseUnknown* object) = 0;
  // Asks the object given to SetQueryObject, so that call has to come first; without it there is
  // nothing to ask.
  virtual HRESULT QueryOnQueryObject(const IID& iid, void** out) = 0;
  // The list holds pointers, so a copy of it still names the same edges; they have to live as long
  // as the representation uses them.
  virtual HRESULT SetFirstEdges(const VekListPtrVekEdge* edges) = 0;
  // The list is new and the caller's to delete, but the edges in it are the ones that were set and
  // not copies.
  virtual HRESULT GetFirstEdges(VekListPtrVekEdge** edges) = 0;
  virtual HRESULT SetFaces(const VekListPtrVekFace* faces) = 0;
  virtual HRESULT GetFaces(VekListPtrVekFace** faces) = 0;
  virtual HRESULT SetAuxiliaryObject(VekBaseUnknown* object) = 0;
  virtual HRESULT GetAuxiliaryObject(VekBaseUnknown** object) = 0;
  // Kept apart from the first edges: setting one list does not replace the other.
  virtual HRESULT SetSecondEdges(const VekListPtrVekEdge* edges) = 0;
  virtual HRESULT GetSecondEdges(VekListPtrVekEdge** edges) = 0;
};
VEK_HANDLES(VekIDftGenSRThread);

class VekIDftGenSRThread2DSymbol : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSRThread2DSymbol)
  using Bodies = VekListPtrVekBody;
  using Faces = VekListPtrVekFace;
  using Lines = VekListPtr<VekMathLine>;
  virtual HRESULT SetSymbolBody(VekBody* body, const Faces* faces) = 0;
  // Hands out pointers: the body and a list of faces, which the caller has to let go of. GetSymbol
  // works differently and fills lists that the caller brings along.
  virtual HRESULT GetSymbolBody(VekBody** body, Faces** faces) = 0;
  virtual HRESULT SetSymbolBodies(const Bodies* bodies, const Faces* faces) = 0;
  virtual HRESULT GetSymbolBodies(Bodies** bodies, Faces** faces) = 0;
  // Carries one number each for `first` and `second`; SetSymbolValues has collections in the same
  // places.
  virtual HRESULT SetSymbol(const int* kind, const Faces* faces, const double* first, const double* second,
                            const Lines* lines) = 0;
  virtual HRESULT GetSymbol(int* kind, Faces* faces, double* first, double* second, Lines* lines) = 0;
  virtual HRESULT SetSymbolValues(const int* kind, const Faces* faces, const VekRawColldouble* first,
                                  const VekRawColldouble* second, const Lines* lines) = 0;
  // Faces, values and lines go into objects that the caller has made, so nothing is handed over.
  virtual HRESULT GetSymbolValues(int* kind, Faces* faces, VekRawColldouble* first, VekRawColldouble* second,
                                  Lines* lines) = 0;
  virtual HRESULT SetQueryObject(VekBaseUnknown* object) = 0;
  // Depends on an earlier SetQueryObject, just as in VekIDftGenSRThread.
  virtual HRESULT QueryOnQueryObject(const IID& iid, void** out) = 0;
};
VEK_HANDLES(VekIDftGenSRThread2DSymbol);

class VekIDftGenSRThreadTop : public virtual VekBaseUnknown {
  // Its own methods have bodies, so a class can carry this interface without writing any of them.
  // What is left to learn from it is that the object answers it.
  VEK_DECLARE_INTERFACE(VekIDftGenSRThreadTop)
  virtual HRESULT Reserved1() { return E_NOTIMPL; }
  virtual HRESULT Reserved2() { return E_NOTIMPL; }
  virtual HRESULT Reserved3() { return E_NOTIMPL; }
  virtual HRESULT Reserved4() { return E_NOTIMPL; }
};
VEK_HANDLES(VekIDftGenSRThreadTop);

class VekIDftGenSRThreadTopFromTR : public virtual VekBaseUnknown {
  // The two setters at the end differ in ownership. The tags still have to be freed by whoever
  // made them, whereas freeing the array after handing it over would free it twice.
  VEK_DECLARE_INTERFACE(VekIDftGenSRThreadTopFromTR)
  virtual HRESULT SetOriginObject(VekBaseUnknown* object) = 0;
  // Needs SetOriginObject first, since the question goes to the object kept there.
  virtual HRESULT QueryOnOrigin(const IID& iid, void** out) = 0;
  // Not taken over; null changes nothing.
  virtual void SetDressUpTags(VekListPtr<VekDftGenDrsupTags>* tags) = 0;
  // Taken over.
  virtual HRESULT SetOwnedArray(VekRawCollPV* array) = 0;
};
VEK_HANDLES(VekIDftGenSRThreadTopFromTR);

// ---- Copies of 3D annotations ----

class VekIDftGenADSRDuplicator : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenADSRDuplicator)
  using Objects = VekListValVekBaseUnknown_var;
  virtual HRESULT SetSourceElement(const VekBaseUnknown_var& element) = 0;
  virtual HRESULT SetAnnotations(const Objects& annotations) = 0;
  // Lists of one length.
  virtual HRESULT SetFramedAnnotations(const Objects& texts, const Objects& dittos,
                                       const VekRawCollint& reposition) = 0;
  // Centre and radius with the same index make one circle, so three centres need three radii.
  virtual HRESULT SetCircles(const VekListVal<VekMathPoint2D>& centers, const VekRawColldouble& radii) = 0;
  virtual HRESULT SetAxisPoints(const VekListVal<VekMathPoint2D>& points) = 0;
  virtual HRESULT SetDuplicationType(const char* type) = 0;  // "2DL", "2DLBckg", "TPS" or "TrueTPS"
  virtual HRESULT SetTransformation(const VekMathTransformation2D& transformation) = 0;
  virtual HRESULT SetScale(double scale) = 0;
  virtual HRESULT SetSourceScale(double scale) = 0;
  virtual HRESULT SetLevelOffset(double offset) = 0;
  // Both take the array over, with the lists in it.
  virtual HRESULT SetLeaderAnchors(VekRawCollPV* anchors) = 0;
  // The same array must not go to this method and to SetLeaderAnchors: it would have two owners
  // and be freed twice.
  virtual HRESULT SetDittoLeaderAnchors(VekRawCollPV* anchors) = 0;
};
VEK_HANDLES(VekIDftGenADSRDuplicator);

// ---- What a request publishes ----

class VekIDftGenSymbolicRepresentationSpecification : public virtual VekBaseUnknown {
  // Filled in first and then handed to FindOrCreateSRMappingElement or AddSymbolicRepresentation,
  // which make from it what the view keeps.
  VEK_DECLARE_INTERFACE(VekIDftGenSymbolicRepresentationSpecification)
  // The kind is a VekDftGenSRType. The flag is one of two: true permanent, false temporary.
  virtual HRESULT SetKindFlag(bool flag) = 0;
  // Two values cannot tell the savable kind from the others; GetKind can.
  virtual HRESULT GetKindFlag(bool& flag) = 0;
  // Use the names in VekDftGenSRType and not a converted flag: true becomes 1, which is savable,
  // while permanent is 2.
  virtual HRESULT SetKind(int kind) = 0;
  virtual HRESULT GetKind(int& kind) = 0;
  virtual HRESULT SetFirstText(const VekUnicodeString& text) = 0;
  virtual HRESULT GetFirstText(VekUnicodeString& text) = 0;
  virtual HRESULT SetSecondText(const VekUnicodeString& text) = 0;
  virtual HRESULT GetSecondText(VekUnicodeString& text) = 0;
  virtual HRESULT SetReference(VekBaseUnknown* object) = 0;
  // Comes with a reference that the caller releases, and fails while no reference object has been
  // set.
  virtual HRESULT GetReference(VekBaseUnknown** object) = 0;
  virtual HRESULT SetObject2D(VekBaseUnknown* object) = 0;
  virtual HRESULT GetObject2D(VekBaseUnknown** object) = 0;
  // Out of the view too.
  virtual HRESULT DeleteObject2D() = 0;
  virtual HRESULT SetFirstTextList(const VekListValVekUnicodeString& texts) = 0;
  virtual HRESULT GetFirstTextList(VekListValVekUnicodeString& texts) = 0;
  virtual HRESULT SetSecondTextList(const VekListValVekUnicodeString& texts) = 0;
  virtual HRESULT GetSecondTextList(VekListValVekUnicodeString& texts) = 0;
};

class VekIDftGenSymbolicRepresentationInfoAccess : public virtual VekBaseUnknown {
  // With `create` at zero GetApplicativeInfoContainer makes nothing, so the caller has to be ready
  // for there being no container.
  VEK_DECLARE_INTERFACE(VekIDftGenSymbolicRepresentationInfoAccess)
  virtual HRESULT GetRequestApplicativeInfo(VekIDftGenApplicativeInfoContainer** infos) = 0;
  // `create`: makes it while the view is updated.
  virtual HRESULT GetApplicativeInfoContainer(VekIDftGenApplicativeInfoContainer** infos,
                                              unsigned char create) = 0;
};
VEK_HANDLES(VekIDftGenSymbolicRepresentationInfoAccess);
class VekIDftGenSymbolicRepresentationInfoAccessInternal
    : public virtual VekIDftGenSymbolicRepresentationInfoAccess {
  // Adds the writing side to an interface that otherwise just reads. The container set here
  // belongs to one request, so set and reset go in pairs.
  VEK_DECLARE_INTERFACE(VekIDftGenSymbolicRepresentationInfoAccessInternal,
                        VekIDftGenSymbolicRepresentationInfoAccess)
  // Only while the view is updated.
  virtual HRESULT SetGenerationInfo(VekIDftGenApplicativeInfoContainer* request) = 0;
  // Has to be reached when the request fails as well, or its container would still be set for what
  // comes next.
  virtual HRESULT ResetGenerationInfo() = 0;
};
VEK_HANDLES(VekIDftGenSymbolicRepresentationInfoAccessInternal);

// ---- What a view keeps of them: which 2D elements stand for which 3D object ----

// How long a published symbol lives. A savable one outlives an update only if somebody takes its mark away.
struct VekDftGenSRType {
  // The values are 0, 1 and 2, and SetKind, GetKind and GetSRType carry them as plain int. A new
  // one in the middle would change what the numbers mean to callers that are not rebuilt.
  enum { kTemporary, kSavable, kPermanent };
};

class VekIDftGenSymbolicRepresentation : public virtual VekBaseUnknown {
  // Apart from SetPendingMark the methods here read. Content comes in through the Init methods of
  // VekIDftGenSRMappingElement.
  VEK_DECLARE_INTERFACE(VekIDftGenSymbolicRepresentation)
  // A VekDftGenSRType.
  virtual HRESULT GetSRType(int* type) = 0;
  virtual HRESULT GetApplicationName(VekUnicodeString& name) = 0;
  virtual HRESULT GetApplicationTag(VekUnicodeString& tag) = 0;
  virtual HRESULT Get3DObject(VekBaseUnknown** object) = 0;
  // Answers a single 2D object, where GetImpacts of the mapping element gives a list.
  virtual HRESULT GetFirstImpact(VekBaseUnknown** object2D) = 0;
  virtual HRESULT GetEventsToListen(VekListValVekUnicodeString& events) = 0;
  virtual HRESULT GetEventsJournal(VekListValVekUnicodeString& events) = 0;
  // Of savable ones only. Marked ones go when the update ends.
  virtual HRESULT GetPendingMark(unsigned* mark) = 0;
  // Taking the mark away is what carries a savable one over an update, so it has to happen before
  // CleanSRMappingAfterUpdate.
  virtual HRESULT SetPendingMark(unsigned mark) = 0;
};

class VekIDftGenSRMappingElement : public virtual VekBaseUnknown {
  // The S_FALSE of Check3DFeature passes SUCCEEDED, so a feature whose document is missing is not
  // mistaken for a lost one. Whoever deletes elements on the answer has to test FAILED.
  VEK_DECLARE_INTERFACE(VekIDftGenSRMappingElement)
  // Fails when the 3D feature is gone, or the place where it was seen. S_FALSE while its document is missing.
  virtual HRESULT Check3DFeature() = 0;
  virtual HRESULT Get3DFeature(VekIDftLinkableObject** feature) = 0;
  // Lists are appended to.
  virtual HRESULT GetImpacts(VekListValVekBaseUnknown_var& objects2D) = 0;
  // A list used for two elements in turn ends up with the events of both; start with an empty one
  // to get those of one element.
  virtual HRESULT GetEventsJournal(VekListValVekUnicodeString& events) = 0;
  // Both do their work and answer E_FAIL.
  virtual HRESULT AddToEventsJournal(const VekUnicodeString& event) = 0;
  // FAILED is true though the journal has been emptied, so the answer cannot be used to decide
  // whether to try again.
  virtual HRESULT ClearEventsJournal() = 0;
  virtual HRESULT GetApplicationName(VekUnicodeString& name) = 0;
  virtual HRESULT GetApplicationTag(VekUnicodeString& tag) = 0;
  // Takes no events, unlike the other two Init methods. Name and tag have one type, so their order
  // is the caller's care.
  virtual HRESULT InitTemporary(VekBaseUnknown* object2D, VekIDftLinkableObject* link,
                                const VekUnicodeString& name, const VekUnicodeString& tag) = 0;
  // The parameters are those of InitTemporarySavable, so the choice of method alone decides how
  // long the element lives. The two event lists have one type as well: those to listen to come
  // first, then the journal.
  virtual HRESULT InitPermanent(VekBaseUnknown* object2D, VekIDftLinkableObject* link,
                                const VekUnicodeString& name, const VekUnicodeString& tag,
                                const VekListValVekUnicodeString& eventsToListen,
                                const VekListValVekUnicodeString& eventsJournal) = 0;
  // An element made this way goes at the end of an update unless its mark is taken away, even if
  // it was set up correctly.
  virtual HRESULT InitTemporarySavable(VekBaseUnknown* object2D, VekIDftLinkableObject* link,
                                       const VekUnicodeString& name, const VekUnicodeString& tag,
                                       const VekListValVekUnicodeString& eventsToListen,
                                       const VekListValVekUnicodeString& eventsJournal) = 0;
};

class VekIDftGenSRMgr : public virtual VekBaseUnknown {
  // An update runs in this order: PrepareSRMappingForUpdate, then FindOrCreateSRMappingElement for
  // what is published, then CleanSRMappingAfterUpdate, which drops what is still marked.
  VEK_DECLARE_INTERFACE(VekIDftGenSRMgr)
  virtual HRESULT GetAllSRMappingElements(VekIUnknownList** elements) = 0;
  virtual HRESULT GetSRMappingElementsOf3DObject(VekIDftLinkableObject* link,
                                                 VekListValVekBaseUnknown_var& elements) = 0;
  // The way back from the drawing: it starts from a 2D object, where the method above starts from
  // the link to a 3D one.
  virtual HRESULT GetSRMappingElementsOf2DObject(const VekBaseUnknown_var& object,
                                                 VekListValVekBaseUnknown_var& elements) = 0;
  // S_FALSE: the element existed.
  virtual HRESULT FindOrCreateSRMappingElement(VekIDftGenSymbolicRepresentationSpecification* specification,
                                               VekIDftGenSRMappingElement** element) = 0;
  // Takes another interface than FindOrCreateSRMappingElement hands out. Neither derives from the
  // other, so a caller with a mapping element has to query it first.
  virtual HRESULT RemoveSRMappingElement(VekIDftGenSymbolicRepresentation* element,
                                         unsigned char withObject) = 0;
  // Around one update of the view.
  virtual HRESULT PrepareSRMappingForUpdate() = 0;
  // Has to follow each PrepareSRMappingForUpdate, since marked elements are removed here.
  virtual HRESULT CleanSRMappingAfterUpdate() = 0;
};
VEK_HANDLES(VekIDftGenSRMgr);

// The 3D object that an element of a view stands for.
class VekIDftGen3DRepresentation : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGen3DRepresentation)
  virtual HRESULT Get3DRepresentation(VekIDftLinkableObject** object) = 0;
  // The link is kept with a reference of its own, so the caller still releases the one it holds.
  virtual HRESULT Set3DRepresentation(VekIDftLinkableObject* object) = 0;
};
VEK_HANDLES(VekIDftGen3DRepresentation);

// ---- The same for clients, on the generative-view feature ----

class VekIDftGenSymbolicRepAccess : public virtual VekBaseUnknown {
  // The infos are new objects, so the caller has to delete them, not just the collection that
  // brings them.
  VEK_DECLARE_INTERFACE(VekIDftGenSymbolicRepAccess)
  // New VekDftSymbolicRepInfo objects.
  virtual HRESULT GetSymbolicRepInfos(VekIDftLinkableObject* link, VekRawCollPV& infos) = 0;
  virtual HRESULT DeleteSymbolicRep(VekBaseUnknown* representation) = 0;
};
VEK_HANDLES(VekIDftGenSymbolicRepAccess);

class VekIDftGenSymbolicRepresentationTable : public virtual VekBaseUnknown {
  VEK_DECLARE_INTERFACE(VekIDftGenSymbolicRepresentationTable)
  virtual HRESULT GetSymbolicRepresentations(
      VekBaseUnknown* context, VekListValVekIDftGenSymbolicRepresentation_var& representations) = 0;
  // Starts from an element, while GetSymbolicRepresentations lists those of a context.
  virtual HRESULT GetSymbolicRepresentationFromElement(VekBaseUnknown* element,
                                                       VekIDftGenSymbolicRepresentation** representation) = 0;
  // Takes the same specification as the manager's FindOrCreateSRMappingElement, but answers the
  // interface that RemoveSymbolicRepresentation expects, so no query is needed in between.
  virtual HRESULT AddSymbolicRepresentation(VekIDftGenSymbolicRepresentationSpecification* specification,
                                            VekIDftGenSymbolicRepresentation** representation) = 0;
  virtual HRESULT RemoveSymbolicRepresentation(VekIDftGenSymbolicRepresentation* representation,
                                               unsigned char withObject) = 0;
};
VEK_HANDLES(VekIDftGenSymbolicRepresentationTable);
