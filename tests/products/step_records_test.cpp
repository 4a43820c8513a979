#include "platform/products/step_records.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <STEPControl_Reader.hxx>
#include <StepData_StepWriter.hxx>
#include <XSControl_WorkSession.hxx>
#include <fstream>
#include <sstream>

using vek::step::RecordReader;
using vek::step::Records;

namespace {

constexpr const char* kStart =
    "ISO-10303-21;\nHEADER;\nFILE_DESCRIPTION(('Parts'),'2;1');\nFILE_NAME('','',(''),(''),'','','');\n"
    "FILE_SCHEMA(('AUTOMOTIVE_DESIGN { 1 0 10303 214 1 1 1 1 }'));\nENDSEC;\nDATA;\n";
constexpr const char* kEnd = "ENDSEC;\nEND-ISO-10303-21;\n";

// All that the kernel makes of a text, written again; by its own parser unless there are records.
std::string ReadAndWrite(const std::string& text, Records* records, const std::vector<bool>& chosen = {}) {
  const std::string path = testing::TempDir() + "records.step";
  std::ofstream(path, std::ios::binary) << text;
  STEPControl_Reader reader;
  if (records) reader.WS()->SetLibrary(new RecordReader(*records, chosen));
  reader.ReadFile(path.c_str());
  const auto model = Handle(StepData_StepModel)::DownCast(reader.Model());
  StepData_StepWriter writer(model);
  writer.SendModel(Handle(StepData_Protocol)::DownCast(reader.WS()->Protocol()));
  std::ostringstream written;
  writer.Print(written);
  return written.str();
}

}  // namespace

TEST(Records, TheKernelMakesTheSameOfThem) {
  for (const char* records : {
           "#1 = CARTESIAN_POINT('it''s (here);\r\nand there',(1.,-2.5E-3,+3));",
           "#1=DIRECTION('',(0.,\r\n\t0.,1.));/* a point; */#2=CARTESIAN_POINT(/*'*/'',(0.,1.E+2,-0.));",
           "#7 = VECTOR('',#9,1.);\n#9 = DIRECTION('\\X2\\00D8\\X0\\',(0.,1.));",
           "#1 = ( LENGTH_UNIT() NAMED_UNIT(*) SI_UNIT(.MILLI.,.METRE.) );",
           "#1 = "
           "MEASURE_WITH_UNIT(LENGTH_MEASURE(2.5),#2);\n#2=(LENGTH_UNIT()NAMED_UNIT(*)SI_UNIT($,.METRE.));",
           "#1 = POLY_LOOP('',());\n#3 = NOBODY_KNOWS_THIS((1,(2,(3,'x'))),X(Y((.T.))),$);",
           "#5 = B_SPLINE_SURFACE_WITH_KNOTS('',1,1,((#1,#1),(#1,#1)),.UNSPECIFIED.,.F.,.F.,.U.,(2,2),(2,2),"
           "(0.,1.),(0.,1.),.UNSPECIFIED.);\n#1 = CARTESIAN_POINT('',(0.,0.,0.));",
       }) {
    SCOPED_TRACE(records);
    const std::string text = std::string(kStart) + records + "\n" + kEnd;
    std::optional<Records> found = Records::Find(text);
    ASSERT_TRUE(found);
    EXPECT_EQ(ReadAndWrite(text, &*found), ReadAndWrite(text, nullptr));
  }
}

TEST(Records, ListsLeaveOutWhatIsNotChosen) {
  const std::string face = "#4 = ADVANCED_FACE('',(#9),#5,.T.);\n", plane = "#5 = PLANE('',$);\n";
  std::optional<Records> all =
      Records::Find(kStart + ("#1 = CLOSED_SHELL('',(#4,#7));\n" + face + plane + "#7 = FACE('',());\n") +
                    "#9 = FACE_BOUND('',$,.T.);\n" + kEnd);
  ASSERT_TRUE(all);
  EXPECT_EQ(all->GetType(1), "ADVANCED_FACE");
  EXPECT_THAT(all->GetReferences(1), testing::ElementsAre(4, 2));
  const std::string some =
      kStart + ("#1 = CLOSED_SHELL('',(#4));\n#4 = ADVANCED_FACE('',(),#5,.T.);\n" + plane);
  EXPECT_EQ(ReadAndWrite("", &*all, {true, true, true, false, false}), ReadAndWrite(some + kEnd, nullptr));
}

TEST(Records, DamageIsLeftToTheKernel) {
  const std::string sound = "#1 = DIRECTION('',(0.,1.));\n";
  for (const std::string& records : std::initializer_list<std::string>{
           "2 = DIRECTION('',(0.,1.));\n",
           sound,
           "#2 = DIRECTION('',(0.,1.)\n",
           "#2 = DIRECTION('',(0.,,1.));\n",
           "#2 = DIRECTION('',(0.,1.);\n",
           "#2 = DIRECTION(',(0.,1.));\n",
           "#2 = DIRECTION('',(0.,1.)));\n",
           "#2 = ;\n",
           "#2 = DIRECTION('',(0.,1.E));\n",
           "#2 = DIRECTION('',(0.,.1.));\n",
           "#2 = A(" + std::string(100000, '(') + ");\n",
           "#2 = DIRECTION('",
           "#2 = VECTOR('',#3,1.);\n",
       }) {
    SCOPED_TRACE(records.substr(0, 40));
    EXPECT_FALSE(Records::Find(kStart + sound + records + kEnd));
  }
  EXPECT_FALSE(Records::Find(kStart + sound));
  EXPECT_FALSE(Records::Find(""));
}
