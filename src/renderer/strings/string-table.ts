import { BUILD_COUNTRY } from "#shared/constants/build.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import { DEFAULT_LANGUAGE } from "#shared/utils/locale.ts";
import { fillProductTokens } from "#shared/utils/product-tokens.ts";
import { alertsEn, alertsFa, alertsUr } from "#ui/strings/dictionaries/alerts.ts";
import { attendanceEn, attendanceFa, attendanceUr } from "#ui/strings/dictionaries/attendance.ts";
import { clothEn, clothFa, clothUr } from "#ui/strings/dictionaries/cloth.ts";
import { controlsEn, controlsFa, controlsUr } from "#ui/strings/dictionaries/controls.ts";
import { crmEn, crmFa, crmUr } from "#ui/strings/dictionaries/crm.ts";
import { customersEn, customersFa, customersUr } from "#ui/strings/dictionaries/customers.ts";
import { failuresEn, failuresFa, failuresUr } from "#ui/strings/dictionaries/failures.ts";
import { faultFixEn, faultFixFa, faultFixUr } from "#ui/strings/dictionaries/fault-fix.ts";
import { frameEn, frameFa, frameUr } from "#ui/strings/dictionaries/frame.ts";
import { garmentDesignEn, garmentDesignFa, garmentDesignUr } from "#ui/strings/dictionaries/garment-design.ts";
import { moneyInputEn, moneyInputFa, moneyInputUr } from "#ui/strings/dictionaries/money-input.ts";
import { ordersEn, ordersFa, ordersUr } from "#ui/strings/dictionaries/orders.ts";
import { profilesEn, profilesFa, profilesUr } from "#ui/strings/dictionaries/profiles.ts";
import { returnsEn, returnsFa, returnsUr } from "#ui/strings/dictionaries/returns.ts";
import { signInEn, signInFa, signInUr } from "#ui/strings/dictionaries/sign-in.ts";
import { staffPayEn, staffPayFa, staffPayUr } from "#ui/strings/dictionaries/staff-pay.ts";
import { staffSwitchEn, staffSwitchFa, staffSwitchUr } from "#ui/strings/dictionaries/staff-switch.ts";
import { statusesEn, statusesFa, statusesUr } from "#ui/strings/dictionaries/statuses.ts";
import { syncEn, syncFa, syncUr } from "#ui/strings/dictionaries/sync.ts";
import { tappeDesignEn, tappeDesignFa, tappeDesignUr } from "#ui/strings/dictionaries/tappe-design.ts";
import { trialsEn, trialsFa, trialsUr } from "#ui/strings/dictionaries/trials.ts";
import { workshopEn, workshopFa, workshopUr } from "#ui/strings/dictionaries/workshop.ts";
import type { PlacesIn, Template } from "#ui/strings/fill.ts";
import type { Translated } from "#ui/strings/translated.ts";

/** English defines the keys. A feature brings a dictionary of its own and is added to each of the three tables. */
const en = {
  ...faultFixEn,
  ...trialsEn,
  ...garmentDesignEn,
  ...tappeDesignEn,
  ...returnsEn,
  ...clothEn,
  ...staffPayEn,
  ...attendanceEn,
  ...staffSwitchEn,
  ...crmEn,
  ...alertsEn,
  ...moneyInputEn,
  ...frameEn,
  ...signInEn,
  ...syncEn,
  ...failuresEn,
  ...controlsEn,
  ...statusesEn,
  ...customersEn,
  ...profilesEn,
  ...ordersEn,
  ...workshopEn,
};

type English = typeof en;
export type StringKey = keyof English;

/** The words of one language. A text with places to fill must go through `fill`. */
export type Strings = {
  readonly [Key in StringKey]: [TokensOf<Key>] extends [never] ? string : Template<TokensOf<Key>>;
};
type TokensOf<Key extends StringKey> = Exclude<PlacesIn<English[Key]>, "product">;

export const STRINGS: Readonly<Record<LanguageCode, Translated<English>>> = {
  en,
  fa: {
    ...faultFixFa,
    ...trialsFa,
    ...garmentDesignFa,
    ...tappeDesignFa,
    ...returnsFa,
    ...clothFa,
    ...staffPayFa,
    ...attendanceFa,
    ...staffSwitchFa,
    ...crmFa,
    ...alertsFa,
    ...moneyInputFa,
    ...frameFa,
    ...signInFa,
    ...syncFa,
    ...failuresFa,
    ...controlsFa,
    ...statusesFa,
    ...customersFa,
    ...profilesFa,
    ...ordersFa,
    ...workshopFa,
  },
  ur: {
    ...faultFixUr,
    ...trialsUr,
    ...garmentDesignUr,
    ...tappeDesignUr,
    ...returnsUr,
    ...clothUr,
    ...staffPayUr,
    ...attendanceUr,
    ...staffSwitchUr,
    ...crmUr,
    ...alertsUr,
    ...moneyInputUr,
    ...frameUr,
    ...signInUr,
    ...syncUr,
    ...failuresUr,
    ...controlsUr,
    ...statusesUr,
    ...customersUr,
    ...profilesUr,
    ...ordersUr,
    ...workshopUr,
  },
};

const FILLED = new Map<string, Strings>();

/** The prepared table of a language, always the same object. An unknown language gets the default one. */
export function stringsFor(code: string): Strings {
  const language = isLanguage(code) ? code : DEFAULT_LANGUAGE;
  let strings = FILLED.get(language);
  if (!strings) {
    strings = fillProductTokens(STRINGS[language], BUILD_COUNTRY, language);
    FILLED.set(language, strings);
  }
  return strings;
}

const isLanguage = (code: string): code is LanguageCode => Object.hasOwn(STRINGS, code);
