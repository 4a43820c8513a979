// Identifiers of the library's own interfaces. Other libraries ask for them by these: never change one.
#include "interfaces/early_objects.h"
#include "interfaces/view_creation.h"
#include "interfaces/view_feature.h"
#include "interfaces/view_filters.h"
#include "interfaces/view_links.h"
#include "interfaces/view_operators.h"

// clang-format off
VEK_INTERFACE(VekIDftAdvancedFilterInfo,           "1213C0AA-26E8-4247-9178-B032ECB74800")
VEK_INTERFACE(VekIDftCopiedBreakLines,             "17287483-CDDF-4F70-BE74-DA0E424F722F")
VEK_INTERFACE(VekIDftInternalBreakLines,           "5A9197F6-135D-4656-AC46-AB546BE74284")
VEK_INTERFACE(VekIDftInternalGenBox3D,             "F595352C-B553-490B-BCDF-DB9916EEEE27")
VEK_INTERFACE(VekIDftInternalGenMultiFilteredView, "31CFA5CE-F3A4-41C8-A579-B60CF365E6B0")
VEK_INTERFACE(VekIDftIternalGenViewFactory,        "ED0585A1-7B14-4791-8B09-B9E2747B22D1")
VEK_INTERFACE(VekIDftIternalGenViewModification,   "F444938E-C7A5-4105-8785-49BCD9E5EEE6")
VEK_INTERFACE(VekIDftGenFilter,                    "81CE1CF9-9FAF-4396-B8CD-2A7DFAD456CA")
VEK_INTERFACE(VekIDftGenGVSAccesCacheManager,      "01F22243-380E-4E31-ADBD-EC8AABF99A37")
VEK_INTERFACE(VekIDftGenGeomResetData,             "C5C7FB5E-8589-40B6-ADDF-30C261AAD1C0")
VEK_INTERFACE(VekIDftGenHlrViewGVSCCP,             "1F380BDA-4E64-485A-BEB0-58534639E56C")
VEK_INTERFACE(VekIDftGenHlrViewInternal,           "00E610ED-717C-4BEE-A188-03BB4E4AA8A9")
VEK_INTERFACE(VekIDftGenHybridItemData,            "6C346F5B-CF5A-4272-B449-0B96FCC734A7")
VEK_INTERFACE(VekIDftGenReadFields,                "8A4B9E73-24A3-4EB3-B3FD-7AE5DBA904D4")
VEK_INTERFACE(VekIDftGenResetData,                 "9DFD9FDB-2E5E-4F30-B805-BE407F1AB0A6")
VEK_INTERFACE(VekIDftGenVersionDebug,              "A2439C25-9F89-4255-9ED7-D3832FF95685")
VEK_INTERFACE(VekIDftGenViewOperatorsEvents,       "560E4A11-1565-479F-95EF-72C832EE9F05")
VEK_INTERFACE(VekIDftGenViewSimplifiedUpdate,      "C9CEEF6F-CB19-4975-8697-6D2B97C485C4")
VEK_INTERFACE(VekIDrwPrintedPictures,              "F1D94015-7662-4179-822F-93375064C8F0")
VEK_INTERFACE(VekIDftInternalGenerSpec,            "BBCF3BCE-3212-4749-B489-366270CBF5C3")
VEK_INTERFACE(VekIDftViewErrorsMng,                "00DDD315-0C1F-4CE3-8B27-5BC89AB7F8B2")
VEK_INTERFACE(VekIEarlyBox,                        "C18E4AA0-6281-4AED-9489-DF5B361109D4")
VEK_INTERFACE(VekIEarlyBox2D,                      "DECB5FC8-80D9-4244-9D77-F891FF38C618")
VEK_INTERFACE(VekIEarlyGenPoint,                   "7A9E5B11-1A8F-48CE-AAE5-DFC6F6E068AA")
VEK_INTERFACE(VekIEarlyMathPlane,                  "A79CA7F9-75F4-433B-908D-6ACB2C5AAF63")
VEK_INTERFACE(VekIGenSectionProfileModification,   "E9AA1A52-CEEA-406E-8989-7251769DD8B6")
VEK_INTERFACE(VekIGenSectionProfileObservable,     "EACF8183-B1E1-4A92-B5AE-C9EB196FB13A")
VEK_INTERFACE(VekIDftGenLinksUse,                  "0F08284C-44A6-488C-B40B-9629A00C762E")
VEK_INTERFACE(VekIDftGenListener,                  "2CB2A1D8-6148-4098-96EF-9CDC33C1C45A")
VEK_INTERFACE(VekIDftGenPVSBuffer,                 "9E89E0D2-11C7-42C0-A982-7D34D82C52CE")
VEK_INTERFACE(VekIDftGenUpdateBufferNode,          "822AEDF0-86FC-46B5-BF48-E0F642FF2966")
VEK_INTERFACE(VekIDftGenUpdateBufferTree,          "C5F533F3-4236-4ABB-9D14-5BFEFA6BE7A2")
VEK_INTERFACE(VekIDrwGenToolsOptionsInitObserver,  "162FAE67-310D-4888-B767-2AC55FADB599")
// clang-format on
