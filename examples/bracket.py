# Draws the bracket: a front view that is opened, a section A-A through its middle, and a detail B of that.
#
#     ./draw --script examples/bracket.py
#
# Four names are at hand: the empty `sheet`, the `model`, its drafting `material`, and the `properties` of new views.
# Ask for help(sheet) to see what can be done with it, and for help(sheet.MakeFrontView) to learn what the values mean.
# Lengths are in millimetres, on paper and in the model. The sheet is 420 wide and 297 high. A view stands there with
# the middle of what it shows.

# Which way of the model runs to the right on paper, and which one upwards: X, Y, Z, X, Y, Z.
FROM_THE_FRONT = [1, 0, 0, 0, 0, 1]
FROM_ABOVE = [1, 0, 0, 0, 1, 0]

# How views look: axis and center lines, but neither hidden lines nor fillets. Each view keeps a copy, so what is set
# further down holds for those that follow.
properties.SetAxisLineExtractionMode(True)
properties.SetCenterlineExtractionMode(True)
properties.SetThreadExtractionMode(True)
properties.SetSmoothEdgesGenerationMode(False)
properties.SetHiddenLinesMode(0)
properties.SetFilletRep(0)

# A place on the sheet, what is drawn, and from where; no style, and no hurry: all is computed at the end.
front = sheet.MakeFrontView(110, 235, [model], FROM_THE_FRONT, "", False, properties)
top = sheet.MakeFrontView(110, 80, [model], FROM_ABOVE, "", False, properties)

# The front view is opened between these corners, down to the middle of the bracket.
front.SetProfileInPlane([0, 0, 40, 0, 40, 25, 0, 25], [50, 30, 12.5] + FROM_THE_FRONT)

# The section cuts the top view along this line, and looks to its left (1), not to its right (0). It stands in line
# with that view, whatever its X.
section = sheet.MakeSectionFromPoints(110, 160, [-8, 30, 108, 30], "SectionView", "VekOffsetSectionProfile", 1, top,
                                      "", False, properties)

# The thread, twice as large: its middle and radius in the section.
# A detail of the opened front view would show it closed, until front.CopyBreakoutsTo(detail) opens that, too.
detail = sheet.MakeCircularDetailView(300, 190, 72, 20, 12, section, "", False, properties)
detail.SetScale(2)
