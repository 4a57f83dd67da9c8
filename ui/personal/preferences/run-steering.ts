import { fetchWithTimeout, userHeaders } from "@core";
import { z } from "zod";

const isTrue = z.literal(true).catch(false as never);
