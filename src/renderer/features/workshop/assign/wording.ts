import type { AssignTarget, Offer } from "#ui/features/workshop/assign/offer.ts";
import type { StringKey } from "#ui/strings/string-table.ts";

type Wording = Readonly<Record<"give" | "reassign" | "choose" | "nobody" | "nobodyHint", StringKey>>;

export const WORDING: Readonly<Record<Offer["kind"], Wording>> = {
  neutral: {
    give: "designGiveAnyTitle",
    reassign: "designGiveAnyTitle",
    choose: "designChooseAny",
    nobody: "designNoDesigners",
    nobodyHint: "designNoDesignersHint",
  },
  cutting: {
    give: "designGiveMasterTitle",
    reassign: "designReassignMasterTitle",
    choose: "designChooseMaster",
    nobody: "designNoMasters",
    nobodyHint: "designNoMastersHint",
  },
  digital: {
    give: "designGiveDigitalTitle",
    reassign: "designReassignDigitalTitle",
    choose: "designChooseDigital",
    nobody: "designNoDigital",
    nobodyHint: "designNoDigitalHint",
  },
  hand: {
    give: "designGiveTitle",
    reassign: "designReassignTitle",
    choose: "designChooseArtisan",
    nobody: "designNoArtisans",
    nobodyHint: "designNoArtisansHint",
  },
};

export function titleKey({ recut, mode }: AssignTarget, { isFault, kind }: Offer): StringKey {
  if (recut) return "faultRecutTitle";
  if (isFault) return "designFaultFixTitle";
  return mode === "reassign" ? WORDING[kind].reassign : WORDING[kind].give;
}
