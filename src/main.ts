// In this order: each of the first four prepares the page for what is loaded after it.
import "./device/sessionId.ts";
import "./device/consoleLog.ts";
import "./device/pageConfig.ts";
import "./device/pageSnippets.ts";
import { programEntry } from "./shell/programEntry.ts";

programEntry();
