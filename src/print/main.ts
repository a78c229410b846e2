import "#print/styles/fonts.css";
import "#print/styles/print.css";
import "#print/styles/preview-bar.css";
import { run } from "#print/run.ts";

void run();
