void addTextExport(); // text/Commands.cpp

void add_exchange_commands() {
    addTextExport();
}
