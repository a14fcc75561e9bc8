// Windows language numbers as they stand in format codes, and the languages they
// mean. Each entry is a hexadecimal number and a language tag.

import { once } from "../once.ts";

/**
 * Entries are parted by commas, and one space stands between number and tag; with two spaces the
 * tag would be read as empty text. The low ten bits of a number give the language and the bits
 * above them a variant of it: 0407, 0807 and 0C07 all share 007 and mean de-DE, de-CH and de-AT,
 * while 0007 is plain de. Different numbers may lead to the same tag, as 040A and 0C0A both do to
 * es-ES, so the list can't be turned round without losing entries. The order of entries has no
 * meaning as long as no number stands twice.
 */
const pairs = `0001 ar, 0002 bg, 0003 ca, 0004 zh-Hans, 0005 cs, 0006 da, 0007 de, 0008 el, 0009 en,
   000A es, 000B fi, 000C fr, 000D he, 000E hu, 000F is, 0010 it, 0011 ja, 0012 ko, 0013 nl,
   0014 no, 0015 pl, 0016 pt, 0017 rm, 0018 ro, 0019 ru, 001A hr, 001B sk, 001C sq, 001D sv,
   001E th, 001F tr, 0020 ur, 0021 id, 0022 uk, 0023 be, 0024 sl, 0025 et, 0026 lv, 0027 lt,
   0028 tg, 0029 fa, 002A vi, 002B hy, 002C az, 002D eu, 002E hsb, 002F mk, 0030 st, 0031 ts,
   0032 tn, 0033 ve, 0034 xh, 0035 zu, 0036 af, 0037 ka, 0038 fo, 0039 hi, 003A mt, 003B se,
   003C ga, 003D yi, 003E ms, 003F kk, 0040 ky, 0041 sw, 0042 tk, 0043 uz, 0044 tt, 0045 bn,
   0046 pa, 0047 gu, 0048 or, 0049 ta, 004A te, 004B kn, 004C ml, 004D as, 004E mr, 004F sa,
   0050 mn, 0051 bo, 0052 cy, 0053 km, 0054 lo, 0055 my, 0056 gl, 0057 kok, 0058 mni, 0059 sd,
   005A syr, 005B si, 005C chr, 005D iu, 005E am, 005F tzm, 0060 ks, 0061 ne, 0062 fy, 0063 ps,
   0064 fil, 0065 dv, 0066 bin, 0067 ff, 0068 ha, 0069 ibb, 006A yo, 006B quz, 006C nso,
   006D ba, 006E lb, 006F kl, 0070 ig, 0071 kr, 0072 om, 0073 ti, 0074 gn, 0075 haw, 0076 la,
   0077 so, 0078 ii, 0079 pap, 007A arn, 007C moh, 007E br, 0080 ug, 0081 mi, 0082 oc, 0083 co,
   0084 gsw, 0085 sah, 0086 qut, 0087 rw, 0088 wo, 008C prs, 0091 gd, 0092 ku, 0093 quc,
   0401 ar-SA, 0402 bg-BG, 0403 ca-ES, 0404 zh-TW, 0405 cs-CZ, 0406 da-DK, 0407 de-DE,
   0408 el-GR, 0409 en-US, 040A es-ES, 040B fi-FI, 040C fr-FR, 040D he-IL, 040E hu-HU,
   040F is-IS, 0410 it-IT, 0411 ja-JP, 0412 ko-KR, 0413 nl-NL, 0414 nb-NO, 0415 pl-PL,
   0416 pt-BR, 0417 rm-CH, 0418 ro-RO, 0419 ru-RU, 041A hr-HR, 041B sk-SK, 041C sq-AL,
   041D sv-SE, 041E th-TH, 041F tr-TR, 0420 ur-PK, 0421 id-ID, 0422 uk-UA, 0423 be-BY,
   0424 sl-SI, 0425 et-EE, 0426 lv-LV, 0427 lt-LT, 0428 tg-Cyrl-TJ, 0429 fa-IR, 042A vi-VN,
   042B hy-AM, 042C az-Latn-AZ, 042D eu-ES, 042E hsb-DE, 042F mk-MK, 0430 st-ZA, 0431 ts-ZA,
   0432 tn-ZA, 0433 ve-ZA, 0434 xh-ZA, 0435 zu-ZA, 0436 af-ZA, 0437 ka-GE, 0438 fo-FO,
   0439 hi-IN, 043A mt-MT, 043B se-NO, 043D yi-001, 043E ms-MY, 043F kk-KZ, 0440 ky-KG,
   0441 sw-KE, 0442 tk-TM, 0443 uz-Latn-UZ, 0444 tt-RU, 0445 bn-IN, 0446 pa-IN, 0447 gu-IN,
   0448 or-IN, 0449 ta-IN, 044A te-IN, 044B kn-IN, 044C ml-IN, 044D as-IN, 044E mr-IN,
   044F sa-IN, 0450 mn-MN, 0451 bo-CN, 0452 cy-GB, 0453 km-KH, 0454 lo-LA, 0455 my-MM,
   0456 gl-ES, 0457 kok-IN, 0458 mni-IN, 0459 sd-Deva-IN, 045A syr-SY, 045B si-LK,
   045C chr-Cher-US, 045D iu-Cans-CA, 045E am-ET, 045F tzm-Arab-MA, 0460 ks-Arab, 0461 ne-NP,
   0462 fy-NL, 0463 ps-AF, 0464 fil-PH, 0465 dv-MV, 0466 bin-NG, 0467 ff-NG, 0468 ha-Latn-NG,
   0469 ibb-NG, 046A yo-NG, 046B quz-BO, 046C nso-ZA, 046D ba-RU, 046E lb-LU, 046F kl-GL,
   0470 ig-NG, 0471 kr-Latn-NG, 0472 om-ET, 0473 ti-ET, 0474 gn-PY, 0475 haw-US, 0476 la-VA,
   0477 so-SO, 0478 ii-CN, 0479 pap-029, 047A arn-CL, 047C moh-CA, 047E br-FR, 0480 ug-CN,
   0481 mi-NZ, 0482 oc-FR, 0483 co-FR, 0484 gsw-FR, 0485 sah-RU, 0486 qut-GT, 0487 rw-RW,
   0488 wo-SN, 048C prs-AF, 048D plt-MG, 048E yue-HK, 048F tdd-Tale-CN, 0490 khb-Talu-CN,
   0491 gd-GB, 0492 ku-Arab-IQ, 0493 quc-CO, 0501 qps-ploc, 05FE qps-ploca, 0801 ar-IQ,
   0803 ca-ES-valencia, 0804 zh-CN, 0807 de-CH, 0809 en-GB, 080A es-MX, 080C fr-BE, 0810 it-CH,
   0811 ja-Ploc-JP, 0813 nl-BE, 0814 nn-NO, 0816 pt-PT, 0818 ro-MD, 0819 ru-MD, 081A sr-Latn-CS,
   081D sv-FI, 0820 ur-IN, 082C az-Cyrl-AZ, 082E dsb-DE, 0832 tn-BW, 083B se-SE, 083C ga-IE,
   083E ms-BN, 083F kk-Latn-KZ, 0843 uz-Cyrl-UZ, 0845 bn-BD, 0846 pa-Arab-PK, 0849 ta-LK,
   0850 mn-Mong-CN, 0851 bo-BT, 0859 sd-Arab-PK, 085D iu-Latn-CA, 085F tzm-Latn-DZ,
   0860 ks-Deva-IN, 0861 ne-IN, 0867 ff-Latn-SN, 086B quz-EC, 0873 ti-ER, 09FF qps-plocm,
   0C01 ar-EG, 0C04 zh-HK, 0C07 de-AT, 0C09 en-AU, 0C0A es-ES, 0C0C fr-CA, 0C1A sr-Cyrl-CS,
   0C3B se-FI, 0C50 mn-Mong-MN, 0C51 dz-BT, 0C5F tmz-MA, 0C6B quz-PE, 1001 ar-LY, 1004 zh-SG,
   1007 de-LU, 1009 en-CA, 100A es-GT, 100C fr-CH, 101A hr-BA, 103B smj-NO, 105F tzm-Tfng-MA,
   1401 ar-DZ, 1404 zh-MO, 1407 de-LI, 1409 en-NZ, 140A es-CR, 140C fr-LU, 141A bs-Latn-BA,
   143B smj-SE, 1801 ar-MA, 1809 en-IE, 180A es-PA, 180C fr-MC, 181A sr-Latn-BA, 183B sma-NO,
   1C01 ar-TN, 1C09 en-ZA, 1C0A es-DO, 1C0C fr-029, 1C1A sr-Cyrl-BA, 1C3B sma-SE, 2001 ar-OM,
   2009 en-JM, 200A es-VE, 200C fr-RE, 201A bs-Cyrl-BA, 203B sms-FI, 2401 ar-YE, 2409 en-029,
   240A es-CO, 240C fr-CD, 241A sr-Latn-RS, 243B smn-FI, 2801 ar-SY, 2809 en-BZ, 280A es-PE,
   280C fr-SN, 281A sr-Cyrl-RS, 2C01 ar-JO, 2C09 en-TT, 2C0A es-AR, 2C0C fr-CM, 2C1A sr-Latn-ME,
   3001 ar-LB, 3009 en-ZW, 300A es-EC, 300C fr-CI, 301A sr-Cyrl-ME, 3401 ar-KW, 3409 en-PH,
   340A es-CL, 340C fr-ML, 3801 ar-AE, 3809 en-ID, 380A es-UY, 380C fr-MA, 3C01 ar-BH,
   3C09 en-HK, 3C0A es-PY, 3C0C fr-HT, 4001 ar-QA, 4009 en-IN, 400A es-BO, 4401 ar-Ploc-SA,
   4409 en-MY, 440A es-SV, 4801 ar-145, 4809 en-SG, 480A es-HN, 4C09 en-AE, 4C0A es-NI,
   5009 en-BH, 500A es-PR, 5409 en-EG, 540A es-US, 5809 en-JO, 580A es-419, 5C09 en-KW,
   5C0A es-CU, 6009 en-TR, 6409 en-YE, 641A bs-Cyrl, 681A bs-Latn, 6C1A sr-Cyrl, 701A sr-Latn,
   703B smn, 742C az-Cyrl, 743B sms, 7804 zh, 7814 nn, 781A bs, 782C az-Latn, 783B sma,
   783F kk-Cyrl, 7843 uz-Cyrl, 7850 mn-Cyrl, 785D iu-Cans, 785F tzm-Tfng, 7C04 zh-Hant, 7C14 nb,
   7C1A sr, 7C28 tg-Cyrl, 7C2E dsb, 7C3B smj, 7C3F kk-Latn, 7C43 uz-Latn, 7C46 pa-Arab,
   7C50 mn-Mong, 7C59 sd-Arab, 7C5C chr-Cher, 7C5D iu-Latn, 7C5F tzm-Latn, 7C67 ff-Latn,
   7C68 ha-Latn, 7C92 ku-Arab, E40C fr-015`;

/**
 * The keys are numbers and not their spelling, so leading zeros and the case of hexadecimal
 * letters play no part in a lookup. If a number stood twice in the list, the later entry would
 * replace the earlier one without an error. `languageTagOfId` reaches the map by calling `tags()`.
 */
const tags = once(
  () =>
    new Map(
      pairs.split(",").map((pair) => {
        // Trimming takes away the line break and the indent before the first entry of a line.
        // Without it, splitting "000A es" there would put the line break in `id` and an empty text
        // in `tag`, and the number would be lost as NaN. An entry without a space would keep its
        // number but get an empty tag.
        const [id = "", tag = ""] = pair.trim().split(" ");
        // The base has to be given: "0409" is 1033 in base 16, but would be read as 409 without
        // it, and "000A" as 0. `as const` keeps number and tag a typed pair, which the constructor
        // of the map asks for.
        return [Number.parseInt(id, 16), tag] as const;
      }),
    ),
);

/**
 * Takes the number itself, not its hexadecimal text: 1031, which is 0x0407, yields "de-DE". Only
 * an exact match counts. A number that isn't listed, such as 0x7C07, yields undefined and doesn't
 * fall back to the plain language at 0x0007. No key is longer than four hexadecimal digits, so a
 * caller has to remove any higher bits first.
 */
export function languageTagOfId(id: number): string | undefined {
  return tags().get(id);
}
