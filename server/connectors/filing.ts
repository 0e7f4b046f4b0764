import { z } from "zod";
import { KNOWLEDGE_META } from "../knowledge";

/** For `.check` on a body that says where collected material is filed. */
export const isKnownSection = z.refine<{ target_space: "personal" | "work"; target_section: string }>(
  ({ target_space, target_section }) => KNOWLEDGE_META[`${target_space}_sections`].includes(target_section),
  "请选择有效的默认模块",
);

export const filingTarget = { target_space: z.enum(["personal", "work"]), target_section: z.string() };

/** A link ends at a blank, a quote or a Chinese sign, and without the stop that closes its sentence. */
export const LINKS = /https?:\/\/[\w\-.~:/?#@!$&*+,;=%]*[\w/=%#-]/gi;
