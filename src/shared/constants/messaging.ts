import type { CountryCode } from "#shared/constants/country-code.ts";
import { SUPPORTED_LANGUAGES, type LanguageCode } from "#shared/constants/languages.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

/* Head office composes and sends every message to a customer; a terminal never does. Both use these definitions. */

// ── Gateways ─────────────────────────────────────────────────────────────────

export interface SmsProviderDefinition {
  readonly code: string;
  readonly name: string;
  /** A country's gateway is the first row that lists it. */
  readonly countryCodes: readonly CountryCode[];
  /** The template of sign-in codes must be registered with the gateway. */
  readonly requiresSignInTemplate: boolean;
  readonly channel: "sms" | "whatsapp" | "email";
  /** What a brand must hold for the gateway to send on its behalf; `platform`: nothing. */
  readonly credential: "api_key" | "whatsapp_account" | "platform";
  /** Whether delivery receipts are polled for, pushed by the gateway, or unavailable. */
  readonly deliveryReceipts: "poll" | "push" | "none";
  /** Whether a brand's own wording may be sent. If not, fixed templates are used. */
  readonly customWording: boolean;
  /** The only languages that have templates. */
  readonly templateLanguages: "any" | readonly LanguageCode[];
}

export const SMS_PROVIDERS = {
  kavenegar: {
    code: "kavenegar",
    name: "Kavenegar",
    countryCodes: ["IR"],
    requiresSignInTemplate: true,
    channel: "sms",
    credential: "api_key",
    deliveryReceipts: "poll",
    customWording: true,
    templateLanguages: "any",
  },
  whatsapp: {
    code: "whatsapp",
    name: "WhatsApp",
    countryCodes: ["PK"],
    requiresSignInTemplate: false,
    channel: "whatsapp",
    credential: "whatsapp_account",
    deliveryReceipts: "push",
    customWording: false,
    templateLanguages: ["en"],
  },
  zeptomail: {
    code: "zeptomail",
    name: "Email",
    countryCodes: ["US", "AE"],
    requiresSignInTemplate: false,
    channel: "email",
    credential: "platform",
    deliveryReceipts: "none",
    customWording: false,
    templateLanguages: ["en"],
  },
} as const satisfies Record<string, SmsProviderDefinition>;

// ── Kinds of message ─────────────────────────────────────────────────────────

/**
 * `maxAgeHours`: an older message is dropped, so that a terminal that was offline for days does not trigger stale
 * messages.
 */
export const SMS_MESSAGE_KINDS = {
  welcome: { code: "welcome", name: "Welcome", nativeName: "خوش\u200cآمدگویی", maxAgeHours: 6 },
  order_taken: { code: "order_taken", name: "Order taken", nativeName: "ثبت سفارش", maxAgeHours: 3 },
  order_ready: { code: "order_ready", name: "Ready for collection", nativeName: "آماده تحویل", maxAgeHours: 72 },
  collection_reminder: {
    code: "collection_reminder",
    name: "Collection reminder",
    nativeName: "یادآوری تحویل",
    maxAgeHours: 12,
  },
  /** The tax invoice number of a payment came after its receipt was printed without it. */
  fbr_late_number: {
    code: "fbr_late_number",
    name: "FBR number arrived",
    nativeName: "شماره FBR رسید",
    maxAgeHours: 48,
  },
  trial_ready: { code: "trial_ready", name: "Ready for trial", nativeName: "آماده پرو", maxAgeHours: 24 },
  trial_reminder: { code: "trial_reminder", name: "Trial reminder", nativeName: "یادآوری پرو", maxAgeHours: 12 },
} as const;
export type SmsMessageKind = keyof typeof SMS_MESSAGE_KINDS;
export const SMS_MESSAGE_KIND_CODES = keysOf(SMS_MESSAGE_KINDS);

/** Switched by an automation or a tax setting; the other kinds have a switch of their own. */
export const SMS_AUTOMATION_ONLY_KINDS = [
  "collection_reminder",
  "fbr_late_number",
  "trial_reminder",
] as const satisfies readonly SmsMessageKind[];

/** Every outcome but `awaiting` is final. */
export const SMS_DELIVERY_OUTCOMES = {
  awaiting: { code: "awaiting", name: "Awaiting confirmation", nativeName: "در انتظار تأیید" },
  delivered: { code: "delivered", name: "Delivered", nativeName: "تحویل شد" },
  /** The customer's choice, not a fault: never retried, never shown as a failure. */
  opted_out: {
    code: "opted_out",
    name: "Blocked by customer preference",
    nativeName: "مسدود شده با تنظیم مشتری",
  },
  /** On the operator's blacklist. */
  blocked: { code: "blocked", name: "Number blocked", nativeName: "شماره مسدود است" },
  undelivered: { code: "undelivered", name: "Not delivered", nativeName: "تحویل نشد" },
  /** Nobody can tell any more whether it arrived. */
  unknown: { code: "unknown", name: "No confirmation", nativeName: "بدون تأیید" },
} as const;
export const SMS_DELIVERY_OUTCOME_CODES = keysOf(SMS_DELIVERY_OUTCOMES);

export const SMS_READY_GRANULARITIES = {
  per_order: { code: "per_order", name: "Once per order", nativeName: "یک بار برای هر سفارش" },
  per_garment: { code: "per_garment", name: "Per garment", nativeName: "برای هر لباس" },
} as const;
export const SMS_READY_GRANULARITY_CODES = keysOf(SMS_READY_GRANULARITIES);

// ── Wording ──────────────────────────────────────────────────────────────────

export const MAX_SMS_SENTENCE_LENGTH = 300;

/** The tokens that a wording may use between braces, and the value that replaces each. */
export const SMS_TOKENS = {
  "brand-name": { part: "brandName" },
  "customer-name": { part: "customerName" },
  "store-name": { part: "storeName" },
  "store-address": { part: "storeAddress" },
} as const;
type SmsToken = keyof typeof SMS_TOKENS;

export const TOKEN_PATTERN = /\{([^{}]*)\}/g;

export const isKnownToken = (name: string): name is SmsToken => Object.hasOwn(SMS_TOKENS, name);

/** Returns the unknown tokens in a sentence, once for each occurrence. */
export const unknownSmsTokens = (sentence: string): readonly string[] =>
  Array.from(sentence.matchAll(TOKEN_PATTERN), ([, name = ""]) => name).filter((name) => !isKnownToken(name));

type SmsSentences = Readonly<Record<SmsMessageKind, Readonly<Record<LanguageCode, string>>>>;

/** A brand's own wording for a kind overrides the one here. */
export const SMS_SENTENCES: SmsSentences = {
  welcome: {
    fa: "{customer-name} عزیز، خوش آمدید.",
    ur: "{customer-name} صاحب، خوش آمدید۔",
    en: "Welcome, {customer-name}.",
  },
  order_taken: {
    fa: "سفارش شما ثبت شد.",
    ur: "آپ کا آرڈر درج ہو گیا۔",
    en: "Your order has been registered.",
  },
  order_ready: {
    fa: "سفارش شما آماده تحویل است.",
    ur: "آپ کا آرڈر وصولی کے لیے تیار ہے۔",
    en: "Your order is ready for collection.",
  },
  collection_reminder: {
    fa: "سفارش شما هنوز منتظر تحویل است.",
    ur: "آپ کا آرڈر ابھی تک وصولی کا منتظر ہے۔",
    en: "Your order is still waiting for collection.",
  },
  fbr_late_number: {
    fa: "شماره FBR رسید پرداخت شما ثبت شد.",
    ur: "آپ کی ادائیگی کی رسید کا FBR نمبر آ گیا ہے۔",
    en: "FBR has confirmed the tax invoice for your payment.",
  },
  trial_ready: {
    fa: "لباس شما برای پرو آماده است.",
    ur: "آپ کا لباس ٹرائل کے لیے تیار ہے۔",
    en: "Your garment is ready for its trial.",
  },
  trial_reminder: {
    fa: "یادآوری: فردا روز پروی لباس شماست.",
    ur: "یاد دہانی: کل آپ کے لباس کا ٹرائل ہے۔",
    en: "Reminder: your garment’s trial is tomorrow.",
  },
};

/** Throws at the first wording that is missing or uses an unknown token. Runs when the program loads. */
export function checkSmsSentences(sentences: SmsSentences = SMS_SENTENCES): void {
  for (const kind of SMS_MESSAGE_KIND_CODES) {
    for (const language of keysOf(SUPPORTED_LANGUAGES)) {
      const sentence = sentences[kind][language];
      if (sentence.trim() === "") {
        throw new Error(`SMS_SENTENCES.${kind}.${language} is empty; every kind needs wording.`);
      }
      const unknown = unknownSmsTokens(sentence);
      if (unknown.length > 0) {
        throw new Error(`SMS_SENTENCES.${kind}.${language} names unknown token(s): ${unknown.join(", ")}.`);
      }
    }
  }
}

checkSmsSentences();

// ── Consent, tags, groups and campaigns ──────────────────────────────────────

export const CONSENT_STATES = ["granted", "withdrawn"] as const;

/** `stop_reply`: the customer answered STOP to a message, so no person recorded it. */
export const CONSENT_SOURCES = ["counter", "phone", "dashboard", "stop_reply"] as const;

export const MAX_CONSENT_ENTRIES = 200;
export const MAX_TAG_LENGTH = 40;
export const MAX_TAGS_PER_CUSTOMER = 20;
/** The most customers whose tags can be changed at once. */
export const MAX_BULK_TAG_CUSTOMERS = 100;
/** Values in one list of a saved group's filter. */
export const MAX_GROUP_FILTER_VALUES = 50;

export const BUILT_IN_GROUPS = ["regulars", "lapsed", "big_spenders", "still_to_pay"] as const;

/** At most once in a campaign's text, and neither first nor last. */
export const CAMPAIGN_NAME_TOKEN = "{name}";
export const MAX_CAMPAIGN_BODY = 1024;
export const MAX_CAMPAIGN_BUTTON_LABEL = 25;

/** Days on the shelf after which a finished garment counts as uncollected. */
export const UNCOLLECTED_AFTER_DAYS_MIN = 1;
export const UNCOLLECTED_AFTER_DAYS_MAX = 365;
/** Months without a visit after which a customer counts as at risk. */
export const AT_RISK_AFTER_MONTHS_MIN = 1;
export const AT_RISK_AFTER_MONTHS_MAX = 36;
