import type { Wordings } from "#pattern/strings/wording.ts";

/** The tips on the builder's canvas, and what surrounds it: the folding panels, the wheel menu and the frame bar. */
export const CANVAS_TEXTS: Wordings = {
  "stage.tipFrame": ["Click to select", "برای انتخاب کلیک کنید"],
  "stage.tipPocket": [
    "Click to select, drag to move it up or down",
    "برای انتخاب کلیک کنید، برای بالا و پایین بردن بکشید",
  ],
  "stage.tipBody": ["Drag to move the pocket", "برای جابه‌جایی پندول بکشید"],
  "lock.tipLockedBody": ["Locked: it cannot be moved", "قفل است و جابه‌جا نمی‌شود"],
  "stage.dropOnly": ["Drop on {label} only", "انداختن فقط روی {label}"],
  "stage.dropOnlyPair": ["Drop on {label} and its mirror twin only", "انداختن فقط روی {label} و قرینهٔ آن"],
  "fold.strips.title": ["Strips", "نوارها"],
  "fold.insp.title": ["Details", "مشخصات"],
  "fold.close.strips": ["Fold the strips panel", "جمع کردن نوارها"],
  "fold.open.strips": ["Open the strips panel", "باز کردن نوارها"],
  "fold.close.insp": ["Fold the details panel", "جمع کردن مشخصات"],
  "fold.open.insp": ["Open the details panel", "باز کردن مشخصات"],
  // Isolated, because a bracket is mirrored in right-to-left text and would name the other panel's key.
  "fold.tipClose": ["{what} (Ctrl+{k})", "{what} (\u2066Ctrl+{k}\u2069)"],
  "fold.rail.set": ["Whole set", "کل ست"],
  "fold.rail.pick": ["{n} picked", "{n} تا انتخاب شده"],
  "wheel.title": ["How scrolling works", "اسکرول چطوری کار کنه"],
  "wheel.auto": ["Automatic", "خودکار"],
  "wheel.auto.d": [
    "Mouse wheel zooms. Two-finger scroll on a trackpad moves the sheet.",
    "چرخ ماوس زوم می‌کنه. اسکرول با دو انگشت روی ماوس‌پد نما رو جابه‌جا می‌کنه.",
  ],
  "wheel.zoom": ["Scrolling zooms", "اسکرول زوم کنه"],
  "wheel.zoom.d": [
    "Mouse wheel and trackpad scroll both zoom in and out.",
    "چرخ ماوس و اسکرول ماوس‌پد هر دو زوم می‌کنن.",
  ],
  "wheel.pan": ["Scrolling moves", "اسکرول جابه‌جا کنه"],
  "wheel.pan.d": [
    "Mouse wheel and trackpad scroll move the sheet up, down and sideways.",
    "چرخ ماوس و اسکرول ماوس‌پد نما رو بالا و پایین و کنار می‌برن.",
  ],
  "wheel.note": [
    "Always: Ctrl + wheel (or a pinch) zooms, Shift + wheel moves sideways.",
    "همیشه: Ctrl + چرخ (یا دو انگشت باز و بسته) زوم می‌کنه، Shift + چرخ به کنار می‌بره.",
  ],
  "wheel.tip": ["Scrolling: {mode}. {d} Click to change.", "اسکرول: {mode}. {d} بزن تا عوض شه."],
  "wheel.hint": [
    "Looks like a trackpad: two-finger scroll moves the sheet. Change this with the mouse button on the toolbar.",
    "انگار ماوس‌پد داری: اسکرول با دو انگشت نما رو جابه‌جا می‌کنه. با دکمه‌ی ماوس تو نوار ابزار عوضش کن.",
  ],
  "fb.aria": ["Pieces of the set", "قطعه‌های ست"],
  "fb.sheet": ["Sheet", "برگه"],
  "fb.sheetTip": ["The whole sheet: resize the paper", "کل برگه: اندازه‌ی کاغذ رو عوض کن"],
  "fb.tip": ["{label} (key {n})", "{label} (کلید {n})"],
};
