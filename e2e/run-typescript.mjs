// Runs a program of this project from its source: node run-typescript.mjs FILE [ARGUMENT...]
import { runnerImport } from "vite";

await runnerImport(process.argv[2], { configFile: false, logLevel: "error" });
