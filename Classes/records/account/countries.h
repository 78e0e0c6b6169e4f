#pragma once
// The flags that a player may fly. A code is the name of its picture too; servers take them as they stand.
#include <string>
#include <vector>

inline constexpr const char* kCountryCodes =
    "AE,AL,AM,AO,AR,AT,AU,AZ,BD,BE,BG,BH,BR,BrPr,BY,CA,CH,CL,CN,CP,CZ,DE,DK,DZ,EC,EE,EG,ES,FI,FR,GB,GbUs,GR,HK,HR,HU,ID,IE,IL,IN,IR,IT,JP,KH,"
    "KR,KW,KZ,LA,LB,LI,LT,LU,LV,MK,MM,MX,MY,NG,NL,NO,NZ,PA,PE,PH,PK,PL,PT,RO,RS,RU,SA,SE,SG,SI,SK,SY,TH,TN,TR,TW,UA,UN,US,UZ,VE,VN,YE,ZA,MN,"
    "BL,DO,IQ,JO,MA,NP,OM,PR,SCO,UKL,CU,CY,ENG,GE,GH,JM,KE,LK,ME,QA,SV,YU,BIH,HN,AW,CR,LY,MD";
