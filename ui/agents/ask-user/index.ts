export { answerTo } from "./answer-field";
export * from "./ask-user";
export * from "./ask-user-card";
export { writtenAnswers } from "./ask-user-question-form";
export * from "./ask-user-reply";
export * from "./parse-ask-payload";
export * from "./read-ask-user-reply";
