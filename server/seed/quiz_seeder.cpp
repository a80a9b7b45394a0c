/*
 * Writes a quiz bank from a section, and builds the chat that invites people to it. The first
 * character of a line decides what it is, and a line that adds to a question goes to the latest
 * one, so the question has to come before its options, medium, explanation and responses. The rows
 * are written at once and not as events. The results come last, because a score depends on the
 * number of questions.
 */
#include "server/seed/quiz_seeder.h"

#include <string_view>

#include "app/backend/records/quiz.h"
#include "kit/base/text_convert.h"

namespace quorli {

namespace {

class BankSeeder {
 public:
  explicit BankSeeder(SeedContext& context) : context_(context), data_(context.data) {}

  std::string Add(const std::string& type, const Section& section) {
    // The lines go first because they gather the description that the bank's row needs. The
    // questions already refer to bank_, whose id is known from the start.
    for (const std::string& line : section.lines) AddLine(line);
    // count(*) gives one row even when the type has no bank yet, so the first bank gets sort 1 and
    // the next one 2.
    data_.Change(
        "INSERT INTO quiz_bank (id, type_id, name, description, difficulty, post, sort) "
        "SELECT :id, :type, :name, :text, @difficulty, @post, count(*) + 1 FROM quiz_bank "
        "WHERE type_id = :type",
        {{"id", bank_},
         {"type", type},
         {"name", section.title},
         {"text", description_},
         {"difficulty", section.Get("difficulty")},
         {"post", section.Is("attached") ? "1" : "0"}});
    AddResults(section.Get("results"));
    return bank_;
  }

 private:
  void AddLine(const std::string& line) {
    // The line must not be empty; ReadSections leaves blank ones out.
    const std::string text(TrimBlanks(std::string_view(line).substr(1)));
    switch (line.front()) {
      case '?':
        return AddQuestion(text);
      case '+':
        return Attach(context_.ReadAttachment(text, ""));
      case '*':
      case '-':
        return AddOption(text, /*is_right=*/line.front() == '*');
      case '=':
        data_.Change("UPDATE quiz SET description = :text WHERE id = :quiz",
                     {{"quiz", quiz_}, {"text", text}});
        return;
      case '>':
        return AddResponse(text);
      default:
        // Text without a mark keeps its first character, and several lines are joined with nothing
        // between them.
        description_ += line;
    }
  }

  void AddQuestion(const std::string& text) {
    quiz_ = data_.NewId();
    // Options count from 1 again in each question, since the answer is stored as such a number.
    options_ = 0;
    data_.Change(
        "INSERT INTO quiz (id, bank_id, text, seq) VALUES (:quiz, :bank, :text, @seq)",
        {{"quiz", quiz_}, {"bank", bank_}, {"text", text}, {"seq", std::to_string(++questions_)}});
  }

  void Attach(const NewChat& medium) {
    // The type that SeedContext::Attach gives a film. A film fills both columns, its picture and
    // its file; for other kinds the second is set to an empty text.
    constexpr int kFilm = 4;
    data_.Change("UPDATE quiz SET image = :image, vedio = :film WHERE id = :quiz",
                 {{"quiz", quiz_},
                  {"image", medium.image},
                  {"film", medium.type == kFilm ? medium.content : ""}});
  }

  void AddOption(std::string_view text, bool is_right) {
    std::string image;
    // "(photo cat) A cat" first gives the picture, then everything up to the parenthesis is taken
    // off and "A cat" remains as the text.
    if (text.starts_with('(')) {
      image = context_.ReadAttachment(text, "").image;
      TakeWord(&text, ')');
    }
    const Values values{{"id", data_.NewId()},
                        {"quiz", quiz_},
                        {"seq", std::to_string(++options_)},
                        {"text", std::string(TrimBlanks(text))},
                        {"image", image}};
    data_.Change("INSERT INTO quiz_option VALUES (:id, :quiz, @seq, :text, :image)", values);
    // The answer is the option's position, so if two lines have "*", the later one counts.
    if (is_right) data_.Change("UPDATE quiz SET answer = @seq WHERE id = :quiz", values);
  }

  void AddResponse(std::string_view line) {
    // The parts are taken in order: "2d 20:15 mei 3 It purrs" is a time, a person's key, an option
    // and the reason, which may hold blanks.
    const int64_t time = TakeTime(&line);
    const std::string person = TakeWord(&line);
    const std::string option = TakeWord(&line);
    data_.Change("INSERT INTO quiz_response VALUES (:id, :quiz, :uid, @option, :reason, @time, 0)",
                 {{"id", data_.NewId()},
                  {"quiz", quiz_},
                  {"uid", context_.FindPerson(person)},
                  {"option", option},
                  {"reason", std::string(line)},
                  {"time", std::to_string(time)}});
  }

  void AddResults(const std::string& results) {
    int count = 0;
    // "mei 8 / lin 6" are two results, each a person's key and the number of right answers. Text
    // that isn't a number makes stoi throw.
    for (const std::string& result : SplitWords(results, '/')) {
      std::string_view words = result;
      const std::string person = TakeWord(&words);
      const int right = std::stoi(std::string(words));
      // The tries go round with the order of the results: 1, 2, 3, then 1 again.
      data_.Change("INSERT INTO quiz_log VALUES (:id, :uid, :bank, '', @score, @tries)",
                   {{"id", data_.NewId()},
                    {"uid", context_.FindPerson(person)},
                    {"bank", bank_},
                    {"score", std::to_string(ComputeScore(right, questions_))},
                    {"tries", std::to_string(1 + count++ % 3)}});
    }
  }

  SeedContext& context_;
  Database& data_;
  // Has to be declared after data_, as members are initialized in the order of their declaration.
  const std::string bank_ = data_.NewId();
  std::string description_;
  std::string quiz_;  // the latest question
  int questions_ = 0;
  int options_ = 0;
};

}  // namespace

std::string SeedQuiz(SeedContext& context, const std::string& type, const Section& section) {
  return BankSeeder(context).Add(type, section);
}

std::string MakeQuizInvitation(SeedContext& context, const std::string& channel,
                               const std::string& name) {
  // A channel's banks have the channel's id as their type. Without a bank of that name at()
  // throws, so SeedQuiz must have added it before.
  const std::string bank =
      context.data
          .FindTexts("SELECT id FROM quiz_bank WHERE type_id = :channel AND name = :name",
                     {{"channel", channel}, {"name", name}})
          .at(0);
  const size_t questions =
      context.data.FindTexts("SELECT id FROM quiz WHERE bank_id = :bank", {{"bank", bank}}).size();
  return "<b>" + EscapeHtml(name) + "</b><br>一共 " + std::to_string(questions) +
         " 題，來試試看吧。<br><img src=\"img/exam_white.png\"> <a href=\"quiz:" + bank + "," +
         EscapeHtml(name) + "\">開始作答</a>";
}

}  // namespace quorli
